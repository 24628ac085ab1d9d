import { computed, reactive, ref } from 'vue'
import { hasUntrustedCertificate } from '@/bus/hasUntrustedCertificate'
import { useServices } from '@/services'
import { validEmail, validPassword, type LoginResponse, type SessionTokens } from '@/shared/cloud'
import { backendFull } from '@/shared/cloud/contract'
import { useAuthStore } from '@/store'
import { signIn } from './signIn'
import { issueTicket } from './signInTicket'

export type LoginTab = 'home' | 'login' | 'register' | 'reset'

const unreachable = 'The server could not be reached. Try again later.'

const untrusted =
  'The certificate of the server is not trusted by this computer. Whoever runs the server can mend that.'
const full = 'The disk of the server is full. Whoever runs it has to make room.'

/** What was typed into the e-mail form, and what becomes of it. Each change of tab forgets it. */
export function useEmailLogin(context: () => string | null, onSuccess: () => void) {
  const services = useServices()
  const { cloudService, modalStack, router } = services
  // Who has to sign in again is known.
  const form = reactive({ email: useAuthStore().user?.email ?? '', password: '' })
  const loading = ref(false)
  const resetSuccess = ref(false)
  const errorMessage = ref('')

  const validReset = computed(() => validEmail(form.email))
  const validLogin = computed(() => validReset.value && form.password !== '')
  const validRegistration = computed(() => validReset.value && validPassword(form.password))

  function clearForm(): void {
    Object.assign(form, { email: '', password: '' })
    errorMessage.value = ''
    resetSuccess.value = false
  }

  async function handleLogin(): Promise<void> {
    if (!validLogin.value) return
    await attempt('login', () => {
      form.password = ''
      return 'Invalid email or password.'
    })
  }

  async function handleCreateAccount(): Promise<void> {
    if (!validRegistration.value) return
    await attempt('register', ({ data }) =>
      data?.error === 'user exists'
        ? 'Account already exists. Please log in.'
        : 'Error creating account. Try again later.',
    )
  }

  async function handlePasswordReset(): Promise<void> {
    if (!validReset.value) return
    const { status } = await cloudService.Auth.resetPassword(form.email)
    resetSuccess.value = status === 200
  }

  /** What says nothing about what was typed. */
  async function findReason(call: 'login' | 'register', status: number): Promise<string | undefined> {
    if (status === backendFull) return full
    if (status === -1 && (await hasUntrustedCertificate(services.serviceRegistry, services.config))) return untrusted
    if (call === 'register') return undefined
    if (status === 429) return 'Too many attempts. Try again later.'
    return status === -1 || status >= 500 ? unreachable : undefined
  }

  async function attempt(call: 'login' | 'register', explain: (refusal: LoginResponse) => string): Promise<void> {
    if (loading.value) return
    errorMessage.value = ''
    loading.value = true
    try {
      const response = await cloudService.Auth[call](form.email, form.password)
      if (response.status === 200 && response.data) await complete(response.data)
      else errorMessage.value = (await findReason(call, response.status)) ?? explain(response)
    } catch (error) {
      console.error('The sign-in could not be completed', error)
      errorMessage.value = unreachable
    } finally {
      loading.value = false
    }
  }

  async function complete(tokens: SessionTokens): Promise<void> {
    if (router.currentRoute.value.name === 'auth-index-cloud') {
      await signIn(services, tokens)
    } else {
      const query = { access_token: tokens.accessToken, refresh_token: tokens.refreshToken, ticket: issueTicket() }
      await router.push({ path: '/auth/validate', query: { ...query, context: context() ?? undefined } })
    }
    if (!useAuthStore().loggedIn) return
    onSuccess()
    await modalStack.hide('log-in')
  }

  return {
    form,
    loading,
    resetSuccess,
    errorMessage,
    validLogin,
    validRegistration,
    validReset,
    clearForm,
    handleLogin,
    handleCreateAccount,
    handlePasswordReset,
  }
}
