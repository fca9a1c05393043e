import { useQuery } from '@tanstack/react-query'
import { createContext, use } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { queryClient, tableQuery } from '#core/data/queries.ts'
import type { MailAccount } from './mail.ts'

const accountsQuery = tableQuery({
  key: ['postara', 'accounts'],
  tables: ['postara_accounts', 'postara_delegates'],
  isKept: true,
  read: async (signal): Promise<MailAccount[]> =>
    dataOf(
      await supabase
        .from('postara_accounts')
        .select()
        .order('created_at')
        .order('id')
        .abortSignal(signal),
    ) ?? [],
})

/** The mailboxes that somebody may use: their own first. */
export function useAccountRows(userId: string | undefined) {
  const query = useQuery({ ...accountsQuery, enabled: Boolean(userId) })
  useLiveRows(['postara_accounts'], 'user_id', userId)
  const accounts = (query.data ?? []).toSorted(
    (a, b) => Number(b.user_id === userId) - Number(a.user_id === userId),
  )
  return { accounts, query }
}

export const refreshAccounts = () =>
  queryClient.invalidateQueries({ queryKey: ['postara', 'accounts'] })

export type MailProvider = 'google' | 'microsoft' | 'imap'

export interface MailAccountsState {
  /** The mailbox that is shown; none without one, and in demo mode. */
  accountId: string | null
  account: MailAccount | undefined
  accounts: readonly MailAccount[]
  setActiveAccountId: (id: string) => void
  isLoading: boolean
  hasAccount: boolean
  /** The addresses of the mailbox that is shown, and of the caller's others: nobody answers to themselves. */
  ownAddresses: readonly string[]
  /** Whether it is the caller's own, and not one that they look after. */
  isOwn: boolean
  demoMode: boolean
  setDemoMode: (demo: boolean) => void
  isConnecting: boolean
  refreshAccounts: () => Promise<void>
  connectAccount: (provider?: MailProvider) => Promise<{ ok: boolean }>
  openImapConnect: () => void
  /** Registers what opens the dialog for servers, and gives the way to end that. */
  onImapConnect: (listener: () => void) => () => void
}

export const MailAccountsContext = createContext<MailAccountsState | undefined>(undefined)

export const useOptionalMailAccounts = () => use(MailAccountsContext)

export function useMailAccounts(): MailAccountsState {
  const state = useOptionalMailAccounts()
  if (!state) throw new Error('useMailAccounts must be used within a MailAccountsProvider')
  return state
}
