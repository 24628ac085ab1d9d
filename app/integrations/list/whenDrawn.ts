/** A row that was out of sight is drawn a moment after the list was scrolled to it. */
export async function whenDrawn<Row>(find: () => Row | undefined): Promise<Row | undefined> {
  for (let frames = 0; frames < 3 && !find(); frames++) await new Promise(requestAnimationFrame)
  return find()
}
