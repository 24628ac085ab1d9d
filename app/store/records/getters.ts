import { computed, type ComputedRef } from 'vue'

/**
 * Wraps a getter that takes an argument. Pinia takes a bare function for an action, and what it adds to actions costs
 * more than most of these lookups.
 */
export function lookup<Lookup extends (...parameters: never[]) => unknown>(find: Lookup): ComputedRef<Lookup> {
  return computed(() => find)
}
