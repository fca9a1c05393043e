import type { ReactNode } from 'react'
import { NeedsMailbox } from '../parts/NeedsMailbox.tsx'
import { useMailAccounts } from '../records/accounts.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'

/** For what only the owner of a mailbox sets: it would go on for somebody who looked after it once. */
export function OwnPanel({ children }: { children: (accountId: string) => ReactNode }) {
  const { dir } = useMailLocale()
  const { accountId, isOwn } = useMailAccounts()
  if (!accountId || !isOwn) return <NeedsMailbox />
  return <div dir={dir}>{children(accountId)}</div>
}
