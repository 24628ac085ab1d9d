import { readFileSync } from 'node:fs'
import {
  buildSchema,
  getOperationAST,
  getVariableValues,
  NoDeprecatedCustomRule,
  parse,
  specifiedRules,
  validate,
  valueFromASTUntyped,
  type FieldNode,
  type SelectionSetNode,
} from 'graphql'
import { contractPath } from '../contractPath'
import type { Contract } from '../StandIn'

export interface GraphqlRequest {
  query: string
  variables: Record<string, unknown>
}

/** Answers from plain objects, whose functions take a field's arguments. It needs no schema: that may be missing. */
export function execute(root: object, { query, variables }: GraphqlRequest): unknown {
  function select(value: unknown, selectionSet?: SelectionSetNode): unknown {
    if (!selectionSet || value === null || value === undefined) return value ?? null
    if (Array.isArray(value)) return value.map(item => select(item, selectionSet))
    const entries = (selectionSet.selections as FieldNode[]).map(field => {
      const found = (value as Record<string, unknown>)[field.name.value]
      const given = (field.arguments ?? []).map(({ name, value: written }) => [
        name.value,
        valueFromASTUntyped(written, variables),
      ])
      const result =
        typeof found === 'function' ? (found as (given: unknown) => unknown)(Object.fromEntries(given)) : found
      return [(field.alias ?? field.name).value, select(result, field.selectionSet)]
    })
    return Object.fromEntries(entries)
  }
  return select(root, getOperationAST(parse(query))!.selectionSet)
}

/** Holds documents and their variables to a published schema. */
export function graphqlContract(file: string): Contract | null {
  const path = contractPath(file)
  if (!path) return null
  const schema = buildSchema(readFileSync(path, 'utf8'), { assumeValid: true })
  return ({ body }) => {
    const { query, variables } = body as GraphqlRequest
    const document = parse(query)
    const { errors = [] } = getVariableValues(schema, getOperationAST(document)!.variableDefinitions ?? [], variables)
    return [...validate(schema, document, [...specifiedRules, NoDeprecatedCustomRule]), ...errors].map(
      ({ message }) => message,
    )
  }
}
