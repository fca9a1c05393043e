/*
 * Puts the mail app together: providers outside, then the frame with its sidebar, then the screen
 * for the current view. Accounts and demo mode decide what the frame offers: without either there
 * are no settings and no button for a new letter. The selected accountId chooses the counts for
 * the badges and keys the screen, so both follow a switch of mailbox. MailAccountGate stands
 * between the frame and the screen.
 */
import { PenLine } from 'lucide-react'
import { useState } from 'react'
import { AppFrame } from '#core/frame/AppFrame.tsx'
import { useFrame } from '#core/frame/useFrame.ts'
import { usePreloadedViews } from '#core/frame/usePreloadedViews.ts'
import { Button } from '#core/ui/Button.tsx'
import { useCommands } from '#core/ui/commands.ts'
import { AccountSwitcher } from './accounts/AccountSwitcher.tsx'
import { MailAccountGate } from './accounts/MailAccountGate.tsx'
import { MailAccountsProvider } from './accounts/MailAccountsProvider.tsx'
import { ComposeHost } from './compose/ComposeHost.tsx'
import { useCompose } from './compose/useCompose.ts'
import { LabelTree } from './inbox/LabelTree.tsx'
import { useNewMail } from './inbox/useNewMail.ts'
import { ConnectionBanner } from './outbox/ConnectionBanner.tsx'
import { useMailAccounts } from './records/accounts.ts'
import { useMailCounts } from './records/threads.ts'
import { mailSettings } from './settings/settings.ts'
import { MailLocaleProvider, useMailLocale } from './texts/useMailLocale.tsx'
import { mailViews, screenOf } from './views.ts'

/** All mailboxes of a person in one place. */
export default function PostaraContent() {
  // MailApp has to stay below both providers, since a component cannot read the context of a
  // provider that it renders itself.
  return (
    <MailAccountsProvider>
      <ComposeHost>
        <MailApp />
      </ComposeHost>
    </MailAccountsProvider>
  )
}

function MailApp() {
  const { t } = useMailLocale()
  const { accountId, demoMode, hasAccount } = useMailAccounts()
  // A folder without a count appears as 0 in the badges below.
  const { folders: counts } = useMailCounts(accountId)
  useNewMail()
  // Kept from the first render, so that usePreloadedViews gets the same list each time. The groups
  // for the frame are built anew at each render, so their names follow t.
  const [places] = useState(() => mailViews(t))
  usePreloadedViews(places)
  const isOpen = hasAccount || demoMode
  return (
    <AppFrame
      app="postara"
      groups={mailViews(t)}
      settings={isOpen ? mailSettings(t) : undefined}
      badges={{
        inbox: { count: counts.inbox ?? 0 },
        drafts: { count: counts.drafts ?? 0 },
        reminders: { count: counts.reminders ?? 0 },
        outbox: { count: counts.outbox ?? 0 },
      }}
      top={isOpen && <NewLetter />}
      tree={(accountId || demoMode) && <LabelTree />}
    >
      <MailLocaleProvider>
        <ConnectionBanner />
        <MailAccountGate>
          <CurrentView />
        </MailAccountGate>
      </MailLocaleProvider>
    </AppFrame>
  )
}

function NewLetter() {
  const { t } = useMailLocale()
  const { openCompose } = useCompose()
  const { sidebar } = useFrame()
  // A collapsed sidebar has no room for the text; the button keeps its name through aria-label.
  const isNarrow = sidebar.mode === 'collapsed'
  const label = t('compose.mode.new')
  // Does the same as the button below. It is registered here, so it comes with this component,
  // which is mounted while there is a mailbox or the demo.
  useCommands([{ id: 'postara.write', label, icon: PenLine, run: () => openCompose('new') }])
  return (
    <div className="mb-2 grid gap-2">
      <AccountSwitcher isNarrow={isNarrow} />
      <Button aria-label={label} onClick={() => openCompose('new')}>
        <PenLine aria-hidden />
        {!isNarrow && label}
      </Button>
    </div>
  )
}

/** The place that the address names. The settings have a screen of the frame's own. */
function CurrentView() {
  const { view } = useFrame()
  const { accountId } = useMailAccounts()
  // A new accountId changes the key, so React mounts the screen afresh and its local state is
  // dropped.
  const Screen = screenOf(view)
  // Each mailbox has its own filters, searches and looks.
  return <Screen key={accountId} />
}
