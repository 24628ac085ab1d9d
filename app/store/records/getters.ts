import { computed, type ComputedRef } from 'vue'

/**
 * A getter that takes an argument. Given to Pinia as it is, a function would count as an action, which costs
 * more than most of these lookups themselves.
 */
export function lookup<Lookup extends (...parameters: never[]) => unknown>(find: Lookup): ComputedRef<Lookup> {
  return computed(() => find)
}
