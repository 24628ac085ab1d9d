import { difference, union } from 'lodash-es'
import type { Component } from 'vue'

/** A picture, or an icon component with its properties. */
export interface SelectMedia {
  img?: string
  alt?: string
  icon?: Component
  size?: string
  bind?: Record<string, unknown>
  /** A colour or a custom property of the theme. */
  color?: string
}

export type SelectId = string | number | null

/** An entry of a chooser list. */
export interface SelectItem {
  id: SelectId
  label: string
  icon?: SelectMedia
  /** The address of a round picture, in place of an icon. */
  img?: string
  alt?: string
  /** Made from typed text. */
  new?: boolean
  /** Chosen elsewhere, so that it cannot be taken back here. */
  kept?: boolean
}

/** What is chosen: one id, or a list of them. */
export type SelectValue = SelectId | SelectId[]

export function mediaOf(item: SelectItem | undefined): SelectMedia | null {
  if (item?.icon) return item.icon
  return item?.img ? { img: item.img, alt: item.alt } : null
}

/** What was chosen in a list that opened with `offered`, on top of what is chosen by now: others may have been quicker. */
export function joinChoices(now: SelectValue, offered: SelectValue, chosen: SelectValue): SelectId[] {
  const [before, after] = [idsOf(offered), idsOf(chosen)]
  return union(difference(idsOf(now), difference(before, after)), difference(after, before))
}

export function idsOf(value: SelectValue): SelectId[] {
  if (Array.isArray(value)) return [...value]
  return value === null ? [] : [value]
}
