/*
 * Works out the shown mailbox from the account rows and shares it, with the ways to connect
 * another, through one context. The choice and the sample mode are kept in stored values, and a
 * choice that no longer fits is replaced by the mailbox that is shown instead. IMAP connects
 * through a dialog that a registered listener opens, while Google and Microsoft lead to their own
 * page. On the way back useFinishedSignIn trades the code in the address for a mailbox, reads the
 * rows again and turns the samples off.
 */
import { type ReactNode, useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { useNavigate } from 'react-router'
import { callFunction } from '#core/data/functions.ts'
import { desktopBridge } from '#core/desktop/desktopBridge.ts'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { ownKey } from '#core/session/userOnDevice.ts'
import { toast } from '#core/ui/toast.tsx'
import { readObject } from '#lib/read.ts'
import {
  MailAccountsContext,
  type MailAccountsState,
  refreshAccounts,
  useAccountRows,
} from '../records/accounts.ts'
import { t } from '../texts/useMailLocale.tsx'

/**
 * A stored value of another type, or an empty string, counts as no choice.
 */
const readId = (stored: unknown) => (typeof stored === 'string' && stored ? stored : null)

/** Knows the mailboxes of whoever is signed in, which of them is shown, and the ways to connect another one. */
export function MailAccountsProvider({ children }: { children: ReactNode }) {
  const { user } = useAuth()
  const { accounts, query } = useAccountRows(user?.id)
  const [chosenId, choose] = useStoredValue(ownKey('postara_account'), readId)
  const [demoMode, setDemoMode] = useStoredValue(
    ownKey('postara_demo'),
    (stored) => stored === true,
  )
  const [isConnecting, setConnecting] = useState(false)
  // Kept in a ref, since adding or removing a listener changes nothing that is drawn.
  const dialogs = useRef(new Set<() => void>())

  const open = accounts.filter(({ closed_at }) => !closed_at)
  // With a and c open and b chosen, a is shown. With none open, account and activeId are
  // undefined.
  const account = open.find(({ id }) => id === chosenId) ?? open[0]
  const activeId = account?.id
  // Stores the fallback as the new choice. While no mailbox is open nothing is written, so the
  // earlier choice stays stored.
  useEffect(() => {
    if (activeId && activeId !== chosenId) choose(activeId)
  }, [activeId, chosenId, choose])

  useFinishedSignIn(() => setDemoMode(false))

  const openImapConnect = useCallback(() => {
    for (const openDialog of dialogs.current) openDialog()
  }, [])
  const onImapConnect = useCallback((listener: () => void) => {
    dialogs.current.add(listener)
    return () => {
      dialogs.current.delete(listener)
    }
  }, [])
  // What ok means depends on the way: for IMAP that the listeners were called, for the others that
  // the sign-in page was opened. In neither case is a mailbox connected yet.
  const connectAccount = useCallback<MailAccountsState['connectAccount']>(
    async (provider = 'google') => {
      if (provider === 'imap') {
        openImapConnect()
        return { ok: true }
      }
      setConnecting(true)
      try {
        return { ok: await beginSignIn(provider) }
      } finally {
        setConnecting(false)
      }
    },
    [openImapConnect],
  )

  // A query that is pending but idle isn't being fetched, so it doesn't count as loading. Own
  // addresses are those of the user's rows, closed ones included, and that of the shown mailbox
  // even if somebody else owns it. Samples give way as soon as a mailbox is open, whatever is
  // stored.
  const state = useMemo(
    (): MailAccountsState => ({
      accountId: activeId ?? null,
      account,
      accounts,
      setActiveAccountId: choose,
      isLoading: query.isPending && query.fetchStatus !== 'idle',
      hasAccount: activeId !== undefined,
      ownAddresses: accounts
        .filter(({ id, user_id }) => id === activeId || user_id === user?.id)
        .map(({ address }) => address),
      isOwn: account?.user_id === user?.id,
      demoMode: demoMode && activeId === undefined,
      setDemoMode,
      isConnecting,
      refreshAccounts,
      connectAccount,
      openImapConnect,
      onImapConnect,
    }),
    [
      activeId,
      account,
      accounts,
      choose,
      query.isPending,
      query.fetchStatus,
      user,
      demoMode,
      setDemoMode,
      isConnecting,
      connectAccount,
      openImapConnect,
      onImapConnect,
    ],
  )
  return <MailAccountsContext value={state}>{children}</MailAccountsContext>
}

/**
 * Leaves out the query and the hash, so that a code from an earlier return isn't carried into the
 * next sign-in.
 */
const place = () => location.origin + location.pathname

/** Leads to the service's own sign-in page, which brings people back here. */
async function beginSignIn(provider: 'google' | 'microsoft'): Promise<boolean> {
  try {
    const answer = await callFunction(`${provider}-postara-oauth-start`, {
      origin: location.origin,
      return_to: place(),
    })
    // An answer without an address is a refusal: its message is shown, and the caller gets false
    // as it does for a call that throws.
    if (!answer.url) {
      toast.error(t('connect.startFailed'), { description: answer.message })
      return false
    }
    // The desktop app stays open: its own link brings people back to it.
    if (desktopBridge()) window.open(answer.url)
    else location.assign(answer.url)
    return true
  } catch (error) {
    toast.error(t('connect.startFailed'), { description: (error as Error).message })
    return false
  }
}

/**
 * The state is base64 around JSON. One that can't be decoded gives undefined, so the effect below
 * leaves the address as it is for whoever else it belongs to.
 */
const sourceOf = (state: string): unknown => {
  try {
    return readObject(JSON.parse(atob(state))).source
  } catch {
    return undefined
  }
}

/** Ends a sign-in that brought somebody back to this page. */
function useFinishedSignIn(onConnected: () => void): void {
  const navigate = useNavigate()
  // Holds the callback of the latest draw. The effect that handles the return can then depend on
  // navigate alone, though the provider passes a new function with each draw.
  const connected = useRef(onConnected)
  useEffect(() => {
    connected.current = onConnected
  })
  useEffect(() => {
    const came = new URLSearchParams(location.search)
    const [code, state] = [came.get('code'), came.get('state')]
    if (!code || !state || sourceOf(state) !== 'postara') return
    // Gone from the address at once, so that it happens once however often the page is drawn.
    history.replaceState(history.state, '', location.pathname)
    // The router doesn't notice history.replaceState, so it is told of the shorter address as
    // well.
    void navigate(location.pathname, { replace: true })
    callFunction('postara-connect', { code, state }).then(
      async ({ email }) => {
        toast.success(t('connect.connected', { email: email || t('connect.yourMailbox') }))
        // The rows come first, so that the new mailbox can be there when the samples are turned
        // off.
        await refreshAccounts()
        connected.current()
      },
      (error: Error) => toast.error(t('connect.startFailed'), { description: error.message }),
    )
  }, [navigate])
}
