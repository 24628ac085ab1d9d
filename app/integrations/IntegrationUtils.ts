import type { Component } from 'vue'
import { trackerOf } from '@/entities/integration/trackers'
import type { Document } from '@/shared/records'
import { contentOf } from '@/ui/namedScreens'

declare module '@/utilities/Utils' {
  interface Utils {
    integrations: IntegrationUtils
  }
}

/** Tells from which service the clip of a page comes. */
export class IntegrationUtils {
  isJiraClip = (clip: string) => trackerOf(clip) === 'jira'
  isGithubClip = (clip: string) => trackerOf(clip) === 'github'
  isLinearClip = (clip: string) => trackerOf(clip) === 'linear'

  /** The pill for a page's row. */
  getClipComponent({ clip }: Pick<Document, 'clip'>): Component | null {
    return (clip && contentOf(`${trackerOf(clip) ?? 'url'}ClipPill`)) || null
  }
}
