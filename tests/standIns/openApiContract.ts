import { readFileSync } from 'node:fs'
import { Ajv, type ValidateFunction } from 'ajv'
import { contractPath } from './contractPath'
import type { Contract, StandInAnswer, StandInRequest } from './StandIn'

type Described<Part> = Part & { $ref?: string }
type WithContent = Described<{ content?: Record<string, { schema?: object }> }>
type Parameter = Described<{ name: string; in: string; required?: boolean; schema: { type?: string } }>

interface Operation {
  parameters?: Parameter[]
  requestBody?: WithContent
  responses: Record<string, WithContent>
}

interface Description {
  paths: Record<string, Record<string, Operation>>
  components: Record<string, Record<string, unknown>>
}

interface ContractOptions {
  /** The path as the description has it; null for one that it does not cover. */
  pathOf?: (path: string) => string | null
  /** Keys of the query that the service takes, or gives in its links, without describing them. */
  undescribedKeys?: string[]
}

/** Holds requests and answers to an OpenAPI 3.0 description. Null where the contracts are not at hand. */
export function openApiContract(file: string, options: ContractOptions = {}): Contract | null {
  const path = contractPath(file)
  if (!path) return null
  const contract = new OpenApiContract(JSON.parse(readFileSync(path, 'utf8'), rewrite) as Description, options)
  return (request, answer) => contract.check(request, answer)
}

/** JSON Schema has no `nullable`, and the references need a document to point into. */
function rewrite(key: string, value: unknown): unknown {
  if (key === '$ref' && typeof value === 'string') return `contract${value}`
  if (typeof value !== 'object' || value === null || !('nullable' in value)) return value
  const { nullable, ...schema } = value
  return nullable === true ? { anyOf: [{ type: 'null' }, schema] } : schema
}

class OpenApiContract {
  private readonly ajv = new Ajv({ strict: false, validateFormats: false, validateSchema: false })
  private readonly validators = new Map<object, ValidateFunction>()

  constructor(
    private readonly description: Description,
    private readonly options: ContractOptions,
  ) {
    this.ajv.addSchema({ components: { schemas: description.components.schemas } }, 'contract')
  }

  check(request: StandInRequest, { status = 200, body }: StandInAnswer): string[] {
    const path = this.options.pathOf ? this.options.pathOf(request.path) : request.path
    if (path === null) return []
    const operation = this.find(request.method, path)
    if (!operation) return ['there is no such operation']

    const response = operation.responses[status]
    // Descriptions leave out failures that every operation has.
    if (!response && status < 400) return [`${status} is no answer of it`]
    return [
      ...this.checkQuery(operation, request.query),
      ...this.checkBody('request', operation.requestBody, request.body),
      ...(body instanceof Uint8Array ? [] : this.checkBody('answer', response, body)),
    ]
  }

  /** A path that is spelled out goes before one with a variable in its place. */
  private find(method: string, path: string): Operation | undefined {
    const fits = (template: string) => new RegExp(`^${template.replace(/\{[^}]+\}/g, '[^/]+')}$`).test(path)
    const { paths } = this.description
    return (paths[path] ?? paths[Object.keys(paths).find(fits) ?? ''])?.[method.toLowerCase()]
  }

  private checkQuery({ parameters = [] }: Operation, query: URLSearchParams): string[] {
    const described = parameters.map(parameter => this.resolve(parameter)).filter(({ in: place }) => place === 'query')
    const known = [...described.map(({ name }) => name), ...(this.options.undescribedKeys ?? [])]
    const unknown = [...query.keys()].filter(key => !known.includes(key)).map(key => `it has no parameter ${key}`)
    const wrong = described.flatMap(({ name, required, schema }) => {
      if (!query.has(name)) return required ? [`${name} is missing`] : []
      if (schema.type === 'array') return []
      const value = query.get(name)!
      const isText = !['integer', 'number', 'boolean'].includes(schema.type ?? '') || !/^(\d+|true|false)$/.test(value)
      return this.validate(name, schema, isText ? value : JSON.parse(value))
    })
    return [...unknown, ...wrong]
  }

  private checkBody(name: string, described: WithContent | undefined, body: unknown): string[] {
    const schema = described && this.resolve(described).content?.['application/json']?.schema
    return schema ? this.validate(name, schema, JSON.parse(JSON.stringify(body ?? null))) : []
  }

  private validate(name: string, schema: object, value: unknown): string[] {
    const validator = this.validators.get(schema) ?? this.ajv.compile(schema)
    this.validators.set(schema, validator)
    return validator(value) ? [] : [this.ajv.errorsText(validator.errors, { dataVar: name })]
  }

  private resolve<Part>(part: Described<Part>): Part {
    const [, , kind = '', name = ''] = part.$ref?.split('/') ?? []
    return part.$ref ? (this.description.components[kind]![name] as Part) : part
  }
}
