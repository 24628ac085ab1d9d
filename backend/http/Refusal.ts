import type { z } from 'zod'

/** Thrown anywhere in a route, it becomes the answer: its status, and the reason as `error`. */
export class Refusal extends Error {
  constructor(
    readonly statusCode: number,
    reason: string,
  ) {
    super(reason)
  }
}

/** A body, a query or the parameters of a path, checked. */
export function read<Shape extends z.ZodType>(shape: Shape, input: unknown): z.output<Shape> {
  const result = shape.safeParse(input)
  if (result.success) return result.data
  const { path, message } = result.error.issues[0]!
  throw new Refusal(400, path.length > 0 ? `${path.join('.')}: ${message}` : message)
}
