import { readFileSync } from 'node:fs'

interface Schema {
  $ref?: string
  type?: string
  nullable?: boolean
  enum?: unknown[]
  required?: string[]
  properties?: Record<string, Schema>
  items?: Schema
  anyOf?: Schema[]
  oneOf?: Schema[]
}

/**
 * Makes a function that gives a seeded object the many fields that a description requires and no test cares about. What
 * is seeded stays as it is, and so is what the contract really checks.
 */
export function fillSchema(path: string | null): (name: string, seeded: object) => object {
  if (!path) return (_name, seeded) => seeded
  const { schemas } = (JSON.parse(readFileSync(path, 'utf8')) as { components: { schemas: Record<string, Schema> } })
    .components

  function fill(schema: Schema, seeded: unknown): unknown {
    if (schema.$ref) return fill(schemas[schema.$ref.split('/').pop()!]!, seeded)
    if (seeded === null || (seeded === undefined && schema.nullable)) return null
    const choices = schema.anyOf ?? schema.oneOf
    if (choices) return fill(choices.find(({ type = 'object' }) => type === typeof seeded) ?? choices[0]!, seeded)
    if (schema.type === 'array') return ((seeded ?? []) as unknown[]).map(item => fill(schema.items ?? {}, item))
    if (!schema.properties)
      return (
        seeded ?? schema.enum?.[0] ?? { string: '', integer: 0, number: 0, boolean: false }[schema.type ?? ''] ?? {}
      )

    const given = (seeded ?? {}) as Record<string, unknown>
    const names = [...(schema.required ?? []), ...Object.keys(given)].filter(
      name => given[name] !== undefined || schema.required?.includes(name),
    )
    return Object.fromEntries(names.map(name => [name, fill(schema.properties?.[name] ?? {}, given[name])]))
  }
  return (name, seeded) => fill(schemas[name]!, seeded) as object
}
