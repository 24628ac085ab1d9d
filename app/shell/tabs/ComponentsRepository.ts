import type { Component } from 'vue'
import type { AppServices } from '@/services'
import type { TabData } from '@/shared/records'

declare module '@/services' {
  interface AppServices {
    componentsRepository: ComponentsRepository
  }
}

type Ask<Answer> = (context: AppServices, tabId: string) => Answer | null | undefined

/** What one type of entity puts into the frame of a tab. */
export interface EntityComponents {
  /** The whole content of a tab, when the entry's type is a kind of tab. */
  tab?: Ask<Component>
  title?: Ask<Component>
  editorPlaceholder?: Ask<string>
  panel?: Ask<Component>
  extendedProperties?: Ask<Component>
  controls?: Ask<Component>
  /** The data with which a new tab of an integration starts. */
  newTabConfig?: Ask<TabData>
}

/** The pieces that a type takes from pages if it has none of its own. */
type SharedPiece = Exclude<keyof EntityComponents, 'tab' | 'newTabConfig'>
type PieceOf<Name extends SharedPiece> = NonNullable<ReturnType<NonNullable<EntityComponents[Name]>>>

const FALLBACK_TYPE = 'document'

/** Lets integrations plug their pieces into tabs that know nothing of them. */
export class ComponentsRepository {
  private readonly entries = new Map<string, EntityComponents>()
  private context: AppServices | null = null

  initialize(context: AppServices): void {
    this.context = context
  }

  /** Replaces what was registered for the type before. */
  add(type: string, entry: EntityComponents): void {
    this.entries.set(type, entry)
  }

  get(type: string): EntityComponents | undefined {
    return this.entries.get(type) ?? this.entries.get(FALLBACK_TYPE)
  }

  /** Undefined for a kind of tab that nobody has registered. The content of a page would be wrong there. */
  getTab(type: string, tabId: string): Component | undefined {
    return this.ask(this.entries.get(type)?.tab, tabId)
  }

  getTitle(type: string, tabId: string): Component | undefined {
    return this.askWithFallback('title', type, tabId)
  }

  getEditorPlaceholder(type: string, tabId: string): string | undefined {
    return this.askWithFallback('editorPlaceholder', type, tabId)
  }

  getPanel(type: string, tabId: string): Component | undefined {
    return this.askWithFallback('panel', type, tabId)
  }

  getExtendedProperties(type: string, tabId: string): Component | undefined {
    return this.askWithFallback('extendedProperties', type, tabId)
  }

  getControls(type: string, tabId: string): Component | null {
    return this.askWithFallback('controls', type, tabId) ?? null
  }

  newTabConfig(type: string, tabId: string): TabData | undefined {
    return this.ask(this.get(type)?.newTabConfig, tabId)
  }

  private askWithFallback<Name extends SharedPiece>(
    name: Name,
    type: string,
    tabId: string,
  ): PieceOf<Name> | undefined {
    const ask = (entry?: EntityComponents) => this.ask(entry?.[name] as Ask<PieceOf<Name>> | undefined, tabId)
    return ask(this.get(type)) ?? ask(this.entries.get(FALLBACK_TYPE))
  }

  private ask<Answer>(ask: Ask<Answer> | undefined, tabId: string): Answer | undefined {
    if (!this.context) throw new Error('The components repository was asked before the window was ready')
    return ask?.(this.context, tabId) ?? undefined
  }
}

export const componentsRepository = new ComponentsRepository()

/** For modules that register their components when they are loaded. That may be before there are any services. */
export function addEntityComponents(type: string, entry: EntityComponents): void {
  componentsRepository.add(type, entry)
}
