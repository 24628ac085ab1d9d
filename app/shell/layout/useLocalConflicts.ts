import { shallowRef, watch } from 'vue'
import { useServices } from '@/services'
import { DatabaseOperation, ServiceKey } from '@/shared/constants'
import { useLocalConflictsStore, useVaultStore } from '@/store'

/** Asks which side stays when the vault folder and the database disagree. */
export function useLocalConflicts(): void {
  const { modalStack, serviceRegistry } = useServices()
  const store = useLocalConflictsStore()
  const vaults = useVaultStore()
  const localConflictsModalVisible = shallowRef(false)

  function handleLocalConflicts(): void {
    const vault = vaults.active
    // The answer counts only for the conflicts in the dialog. More can be found while it is open.
    const conflicts = store.localConflicts.filter(({ vaultId }) => vaultId === vault?.id)
    if (localConflictsModalVisible.value || !vault || conflicts.length === 0) return

    const answer = (operation: 'ACCEPT_REMOTE_CHANGES' | 'ACCEPT_LOCAL_CHANGES') => (close: () => unknown) => {
      const payload = { changes: conflicts, vaultId: vault.id }
      serviceRegistry.emit(ServiceKey.DATABASE, DatabaseOperation[operation], { payload })
      // These conflicts are settled. If the question came a second time, its answer would undo what was written since.
      store.indexedDBDelete(conflicts.map(({ id }) => id))
      close()
    }
    localConflictsModalVisible.value = true
    void modalStack.show({
      component: () => import('./LocalConflictsModal.vue'),
      bind: { conflicts, vault },
      on: {
        acceptRemote: answer('ACCEPT_REMOTE_CHANGES'),
        acceptLocal: answer('ACCEPT_LOCAL_CHANGES'),
        closed: () => (localConflictsModalVisible.value = false),
      },
    })
  }

  watch(() => store.localConflicts, handleLocalConflicts, { immediate: true })
}
