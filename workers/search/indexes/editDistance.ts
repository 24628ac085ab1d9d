/** How many characters must be added, removed or replaced to make one text of the other. */
export function editDistance(first: string, second: string): number {
  let above = Array.from({ length: second.length + 1 }, (_, column) => column)
  for (let row = 0; row < first.length; row += 1) {
    const distances = [row + 1]
    for (let column = 0; column < second.length; column += 1) {
      const replaced = above[column]! + (first[row] === second[column] ? 0 : 1)
      distances.push(Math.min(replaced, above[column + 1]! + 1, distances[column]! + 1))
    }
    above = distances
  }
  return above[second.length]!
}
