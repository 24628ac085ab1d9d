import { vi } from 'vitest'

const { waitFor } = vi

/** Tests that wait for something give up after one second otherwise. */
vi.waitFor = (check, options = 10_000) => waitFor(check, options)
