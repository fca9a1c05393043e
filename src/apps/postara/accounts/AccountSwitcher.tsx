/*
 * Shows the current mailbox as a button whose menu switches to another, connects a new one or
 * leaves the demo. Nothing is held here: the active account and the demo mode come from
 * useMailAccounts, the open view from useFrame. A switch can concern both, which is why it goes
 * through show.
 */
import { ChevronsUpDown, Plus } from 'lucide-react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { DropdownMenu, MenuCheckItem, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { MailAvatar } from '../parts/MailAvatar.tsx'
import { useMailAccounts } from '../records/accounts.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'

/** The mailbox that is shown, and the way to the others. */
export function AccountSwitcher({ isNarrow }: { isNarrow: boolean }) {
  const { t } = useMailLocale()
  const { account, accounts, setActiveAccountId, connectAccount, demoMode, setDemoMode } =
    useMailAccounts()
  const { view, detail, open } = useFrame()
  // Without an open detail the view stays and just the mailbox changes. Otherwise the view is
  // opened again without the detail, so a thread in drafts leads back to drafts, while a label
  // view gives way to the inbox.
  const show = (id: string) => {
    // A thread or a label that is open belongs to the mailbox before.
    if (detail) void open(view === 'label' ? 'inbox' : view)
    setActiveAccountId(id)
  }
  // Without an account the text for the demo mailbox is used, also for the avatar.
  const address = account?.address ?? t('demo.mailbox')
  // Mailboxes with a closed_at are left out of the menu. The button gets an aria-label just when
  // it is narrow, as the address is then not there as text to name it.
  return (
    <DropdownMenu
      trigger={
        <Button
          variant="ghost"
          aria-label={isNarrow ? t('accounts.switch', { address }) : undefined}
          className="min-w-0 justify-start px-1.5"
        >
          <MailAvatar email={address} name={account?.display_name} className="size-6 text-[10px]" />
          {!isNarrow && (
            <>
              <span className="truncate">{address}</span>
              <ChevronsUpDown aria-hidden className="ms-auto shrink-0 text-muted-foreground" />
            </>
          )}
        </Button>
      }
    >
      {accounts
        .filter(({ closed_at }) => !closed_at)
        .map(({ id, address: each }) => (
          <MenuCheckItem key={id} checked={id === account?.id} onCheckedChange={() => show(id)}>
            {each}
          </MenuCheckItem>
        ))}
      <MenuSeparator />
      <MenuItem icon={Plus} onClick={() => connectAccount('imap')}>
        {t('accounts.addImap')}
      </MenuItem>
      <MenuItem icon={Plus} onClick={() => connectAccount('google')}>
        {t('accounts.addGoogle')}
      </MenuItem>
      <MenuItem icon={Plus} onClick={() => connectAccount('microsoft')}>
        {t('accounts.addMicrosoft')}
      </MenuItem>
      {demoMode && <MenuItem onClick={() => setDemoMode(false)}>{t('connect.demo.hide')}</MenuItem>}
    </DropdownMenu>
  )
}
