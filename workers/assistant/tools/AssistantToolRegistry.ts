import type { ChatCompletionFunctionTool } from 'openai/resources'

export type ToolDefinition = ChatCompletionFunctionTool

interface ToolResult {
  metadata: object
  content: object
  /** The ids of the records in `content`. The chat service does not get them. */
  ids: string[]
}

/** The arguments are whatever the model wrote. */
export type Tool = (vaultId: string, args: Record<string, unknown>) => Promise<ToolResult>

/** What the model may call. Without tools it offers none. */
export class AssistantToolRegistry {
  private readonly tools = new Map<string, { tool: Tool; definition: ToolDefinition }>()

  registerTool(tool: Tool, definition: ToolDefinition): void {
    this.tools.set(definition.function.name, { tool, definition })
  }

  collectDefinitions(): ToolDefinition[] {
    return [...this.tools.values()].map(({ definition }) => definition)
  }

  async executeTool(
    vaultId: string,
    name: string,
    args: Parameters<Tool>[1],
  ): Promise<{ response: string; ids: string[] }> {
    const { tool } = this.tools.get(name) ?? {}
    if (!tool) throw new Error('The model called a tool that does not exist')
    const { metadata, content, ids } = await tool(vaultId, args)
    return { response: JSON.stringify({ metadata, content }), ids }
  }
}
