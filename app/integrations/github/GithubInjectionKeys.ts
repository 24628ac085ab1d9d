import type { InjectionKey } from 'vue'
import type { TrackingActionSource } from '@/tracking'

/** What a container tells the blocks in it. */
export const GithubInjectionKeys = {
  VIEW_CONTEXT: Symbol('viewContext') as InjectionKey<'modal' | 'preview' | 'panel' | 'list'>,
  TRACKING_ACTION_SOURCE: Symbol('trackingSource') as InjectionKey<TrackingActionSource | undefined>,
}
