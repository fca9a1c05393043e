/*
 * Decides what stands in the mail app's place: a failed load with a retry, a spinner, the mailbox,
 * or the screen for connecting one. The IMAP dialog is drawn beside that choice, so it can open
 * over whichever is shown once the listener registered here is called.
 */
import { type ReactNode, useEffect, useState } from 'react'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { Spinner } from '#core/ui/Spinner.tsx'
import { useAccountRows, useMailAccounts } from '../records/accounts.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { ConnectMailScreen } from './ConnectMailScreen.tsx'
import { ImapDialog } from './ImapDialog.tsx'

/** What the mail app shows first: the way to a mailbox, until there is one or somebody looks at samples. */
export function MailAccountGate({ children }: { children: ReactNode }) {
  const { t } = useMailLocale()
  const { isLoading, hasAccount, demoMode, setDemoMode, refreshAccounts, onImapConnect, accounts } =
    useMailAccounts()
  const { query } = useAccountRows(useAuth().user?.id)
  const [isAsking, setAsking] = useState(false)
  // onImapConnect gives back the function that removes the listener, and the effect returns it as
  // its cleanup.
  useEffect(() => onImapConnect(() => setAsking(true)), [onImapConnect])
  // A closed IMAP mailbox lends its address to the dialog; without one the dialog gets undefined.
  const closed = accounts.find(({ closed_at, provider }) => closed_at && provider === 'imap')
  const screen = () => {
    // An error counts while there are no rows. Rows from an earlier load stay in view when a later
    // one fails.
    if (query.error && !query.data) {
      return (
        <LoadFailure
          title={t('accounts.failed')}
          error={query.error}
          onRetry={query.refetch}
          className="m-auto"
        />
      )
    }
    if (isLoading) return <Spinner className="m-auto size-6" />
    return hasAccount || demoMode ? children : <ConnectMailScreen />
  }
  return (
    <>
      {screen()}
      {isAsking && (
        <ImapDialog
          email={closed?.address}
          onClose={() => setAsking(false)}
          onConnected={async () => {
            // Awaited before the samples go: with neither an account nor samples, screen would
            // fall back to ConnectMailScreen.
            await refreshAccounts()
            setDemoMode(false)
          }}
        />
      )}
    </>
  )
}
