import { defineStore } from 'pinia'
import { shallowRef } from 'vue'
import type { Document } from '@/shared/records'
import { lookup } from '../records/getters'

/** The pages of a shared page that was opened without an account. */
export const useAnonymousDocumentStore = defineStore('anonymousDocument', () => {
  const documents = shallowRef<readonly Document[]>([])

  const byId = (id: string): Document | null => documents.value.find(page => page.id === id) ?? null

  function addDocuments(pages: readonly Document[]): void {
    documents.value = pages.map(page => ({ ...page }))
  }

  return { documents, byId: lookup(byId), addDocuments }
})
