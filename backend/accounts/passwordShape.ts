import { z } from 'zod'

export const hexDigits = (shortest: number, longest = shortest) =>
  z
    .string()
    .regex(/^[\da-f]+$/)
    .min(shortest)
    .max(longest)

/** What is kept in place of a password. */
export const passwordShape = z.object({ salt: hexDigits(64), verifier: hexDigits(1024) })
