import type { ToolDefinition } from './AssistantToolRegistry'

const equality = ['eq', 'neq']
const order = [...equality, 'gte', 'lte']
const relativeDays = 'use relative value to today e.g. 0 for today, -1 for yesterday, 1 for tomorrow'

function condition(description: string, value: object, operations: string[]): object {
  const operation = { type: 'string', description: 'operation that is used to compare values', enum: operations }
  return { type: 'object', description, properties: { value, operation } }
}

function valueOf(name: string, type = 'string'): object {
  return { type, description: `value of the ${name} that is used to search for a match` }
}

const types = ['page', 'daily_doc', 'event', 'issue', 'pull_request']
const statuses = ['todo', 'in_progress', 'done', 'open', 'closed', 'merged']

export const relevantContentDefinition: ToolDefinition = {
  type: 'function',
  function: {
    name: 'get_relevant_content',
    description: 'function that searches for relevant content in the vault',
    parameters: {
      type: 'object',
      properties: {
        content_match: {
          type: 'string',
          description:
            'content_match is a string that is used to search the content of the entities in the vault for a match, it can contain multiple values separated by a comma. Do not use values from properties_match in content match',
        },
        properties_match: {
          type: 'object',
          description:
            'properties_match is an object that is used to search the properties of the entities in the vault for a match',
          properties: {
            type: condition(
              'type of the entity',
              { type: 'string', description: 'value used to match type', enum: types },
              equality,
            ),
            assignee: condition('identifier of the user that is assigned to the entity', valueOf('assignee'), equality),
            status: condition('state of the entity', { ...valueOf('state'), enum: statuses }, equality),
            creator: condition('identifier of the user that created the entity', valueOf('creator'), equality),
            start_date: condition(`start date, ${relativeDays}`, valueOf('start_date', 'number'), order),
            end_date: condition(`end date, ${relativeDays}`, valueOf('end_date', 'number'), order),
          },
        },
      },
    },
  },
}

export const createPageDefinition: ToolDefinition = {
  type: 'function',
  function: {
    name: 'create_page',
    description: 'function that creates a page in the vault',
    parameters: {
      type: 'object',
      properties: {
        title: { type: 'string', description: 'title of the page' },
        content: { type: 'string', description: 'markdown content of the page' },
        open: { type: 'boolean', description: 'open the page after creation' },
      },
      required: ['title', 'content'],
    },
  },
}
