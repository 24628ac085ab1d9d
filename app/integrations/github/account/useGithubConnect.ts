/*
 * Opens a dropdown below the clicked button and acts on the way that is picked there. 'github'
 * starts the connection, and any other way opens the token modal, with `isEnterprise` set only for
 * 'enterprise'.
 */
import { shallowRef } from 'vue'
import { useServices } from '@/services'
import { useConnect } from '../../connect/useConnect'
import GithubConnectDropdown from './GithubConnectDropdown.vue'
import GithubTokenModal from './GithubTokenModal.vue'

/** The button that offers the ways to connect a GitHub account. */
export function useGithubConnect(onChoice?: () => void) {
  const { dropdown, modalStack } = useServices()
  const { connect } = useConnect('github')
  const dropdownOpen = shallowRef(false)

  function select(way: string): void {
    dropdown.hideAll()
    if (way === 'github') void connect()
    else void modalStack.show({ component: GithubTokenModal, bind: { isEnterprise: way === 'enterprise' } })
    // Runs right after the choice, without waiting for the connection or the modal to finish.
    onChoice?.()
  }

  function handleButtonClick({ currentTarget }: MouseEvent): void {
    dropdownOpen.value = true
    dropdown.show({
      component: GithubConnectDropdown,
      parent: currentTarget as HTMLElement,
      on: { select },
      // Resets the flag however the dropdown comes to close, not just after a choice.
      onClose: () => (dropdownOpen.value = false),
    })
  }

  return { dropdownOpen, handleButtonClick }
}
