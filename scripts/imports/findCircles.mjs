/** Ways that lead back to where they began, in a map from each point to the next ones. */
export function findCircles(graph) {
  const circles = []
  const visited = new Set()

  function visit(point, way) {
    if (way.includes(point)) circles.push([...way.slice(way.indexOf(point)), point])
    if (visited.has(point)) return
    visited.add(point)
    for (const next of graph.get(point) ?? []) visit(next, [...way, point])
  }

  for (const point of graph.keys()) visit(point, [])
  return circles
}
