import { isAuthRetryableFetchError, type Session, type User } from '@supabase/supabase-js'
import { createContext, type ReactNode, useEffect, useMemo, useRef, useState } from 'react'
import { type Row, type RowChange, supabase } from '#core/data/client.ts'
import { callFunction } from '#core/data/functions.ts'
import { queryClient } from '#core/data/queries.ts'
import { useRequired } from '#core/ui/useRequired.ts'
import { userOnDevice } from './userOnDevice.ts'

export type Profile = Row<'profiles'>

interface Snapshot {
  session: Session | null
  user: User | null
  profile: Profile | null
  /** The session ended by itself or in another window, and not because the user left here. */
  hasEnded?: boolean
}

interface Outcome {
  error: Error | null
}

export interface AuthState extends Snapshot {
  /** True until the first look-up of the session has finished. */
  loading: boolean
  /** With the link of an invitation also where nobody else can. */
  signUp: (
    email: string,
    password: string,
    displayName?: string,
    invitation?: string | null,
  ) => Promise<Outcome>
  signIn: (email: string, password: string) => Promise<Outcome>
  signOut: () => Promise<void>
  updateProfile: (changes: RowChange<'profiles'>) => Promise<void>
}

const signedOut: Snapshot = { session: null, user: null, profile: null }

/** The last known state outlives the provider, so that one mounted again starts without a loading screen. */
let authCache: Snapshot | undefined

const AuthContext = createContext<AuthState | undefined>(undefined)

export const useAuth = (): AuthState =>
  useRequired(AuthContext, 'useAuth must be used within an AuthProvider')

async function fetchProfile(userId: string): Promise<Profile | null> {
  try {
    const { data } = await supabase.from('profiles').select().eq('user_id', userId).single()
    return data
  } catch (error) {
    console.error('Error fetching profile:', error)
    return null
  }
}

const outcomeOf = (error: { message: string } | null): Outcome => ({
  error: error && new Error(error.message),
})

export function AuthProvider({ children }: { children: ReactNode }) {
  const [state, setState] = useState<Snapshot>(authCache ?? signedOut)
  const [loading, setLoading] = useState(!authCache)
  const current = useRef(state)
  const leaving = useRef(false)

  const actions = useMemo(() => {
    const hold = (next: Snapshot) => {
      // What one person could read is not there for the next one on this machine.
      if (authCache?.user && authCache.user.id !== next.user?.id) {
        queryClient.clear()
        sessionStorage.clear()
      }
      authCache = next
      current.current = next
      setState(next)
    }
    return {
      hold,
      async signUp(
        email: string,
        password: string,
        displayName?: string,
        invitation?: string | null,
      ) {
        const name = displayName?.trim() || email.split('@')[0] || email
        const { data, error } = await supabase.auth.signUp({
          email,
          password,
          options: {
            emailRedirectTo: location.origin,
            data: { display_name: name, ...(invitation && { invitation }) },
          },
        })
        if (!error && data.user) {
          // Best effort: the account stands whether or not the mail goes out.
          callFunction('send-welcome-email', {
            email,
            userName: name,
            loginUrl: location.origin,
          }).catch((cause) => console.error('Failed to send welcome email:', cause))
        }
        return outcomeOf(error)
      },
      async signIn(email: string, password: string) {
        return outcomeOf((await supabase.auth.signInWithPassword({ email, password })).error)
      },
      async signOut() {
        leaving.current = true
        // "local" ends the session here first, whether or not the backend can be reached.
        const { error } = await supabase.auth
          .signOut({ scope: 'local' })
          .catch((cause) => ({ error: cause }))
        leaving.current = false
        if (error) console.error('Error signing out:', error)
        hold(signedOut)
      },
      async updateProfile(changes: RowChange<'profiles'>) {
        const { user } = current.current
        if (!user) return
        const { error } = await supabase.from('profiles').update(changes).eq('user_id', user.id)
        if (error) {
          console.error('Error updating profile:', error)
          throw error
        }
        const { profile } = current.current
        if (profile) hold({ ...current.current, profile: { ...profile, ...changes } })
      },
    }
  }, [])

  useEffect(() => {
    let gone = false
    const { hold } = actions

    const loadProfile = async (user: User) => {
      const profile = await fetchProfile(user.id)
      if (!gone && current.current.user?.id === user.id) hold({ ...current.current, profile })
    }

    const start = async () => {
      // Without a connection the page opens with what this device knows.
      const known = userOnDevice()
      const openWith = (user: User) => {
        if (gone) return
        hold({ ...current.current, user })
        setLoading(false)
      }
      const timer = known && setTimeout(() => openWith(known), navigator.onLine ? 3000 : 0)
      try {
        const { data, error } = await supabase.auth.getSession()
        if (gone) return
        if (known && error && isAuthRetryableFetchError(error)) return openWith(known)
        const user = data.session?.user ?? null
        hold({ session: data.session, user, profile: user ? current.current.profile : null })
        if (user) await loadProfile(user)
      } catch (error) {
        console.error('Error initializing auth:', error)
      } finally {
        clearTimeout(timer)
        if (!gone) setLoading(false)
      }
    }
    void start()

    const { data } = supabase.auth.onAuthStateChange((event, session) => {
      // A refreshed token changes nothing that a screen shows.
      const before = current.current
      const isNews = event !== 'TOKEN_REFRESHED' || !before.session
      if (gone || !isNews || event === 'INITIAL_SESSION') return
      const user = session?.user ?? null
      if (/^(SIGNED_IN|TOKEN_REFRESHED)$/.test(event) && user && user.id === before.user?.id) {
        hold({ ...before, session })
        return
      }
      const hasEnded = !user && (before.hasEnded || (before.user !== null && !leaving.current))
      hold({ session, user, profile: user ? before.profile : null, hasEnded })
      // In a later task: the library must not be called from inside its own event.
      if (user) setTimeout(() => !gone && loadProfile(user))
    })
    return () => {
      gone = true
      data.subscription.unsubscribe()
    }
  }, [actions])

  const value = useMemo<AuthState>(() => {
    const { hold: _, ...operations } = actions
    return { ...state, loading, ...operations }
  }, [state, loading, actions])

  return <AuthContext value={value}>{children}</AuthContext>
}
