import { Combobox } from '@base-ui/react/combobox'
import { Check } from 'lucide-react'
import { useMemo, useRef, useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { controlClass } from '#core/ui/controlClass.ts'
import { optionClass, popupClass } from '#core/ui/popupClass.ts'
import { findsOption } from '#core/ui/searchOptions.ts'
import { type AccountType, type LedgerAccount, subTypeLabel } from '#lib/ledger/accounts.ts'
import { capitalize } from '#lib/text.ts'
import { accountTypeLooks } from './accountTypeLooks.ts'

type PickedAccount = Pick<LedgerAccount, 'id' | 'code' | 'name' | 'account_type' | 'sub_type'>

const nameOf = ({ code, name }: PickedAccount) => [code, name].filter(Boolean).join(' ')

interface AccountPickerItemProps {
  account: PickedAccount
  selected: boolean
  onSelect: (id: string) => void
}

/** One account in a list to choose from. */
export function AccountPickerItem({ account, selected, onSelect }: AccountPickerItemProps) {
  const { icon: Icon, iconColor } = accountTypeLooks[account.account_type as AccountType]
  return (
    <Combobox.Item
      value={account}
      aria-selected={selected}
      onClick={() => onSelect(account.id)}
      className={cn(optionClass, 'gap-2.5')}
    >
      <Check aria-hidden className={cn('text-primary', !selected && 'invisible')} />
      <Icon aria-hidden className={iconColor} />
      <span className="w-12 shrink-0 text-muted-foreground text-xs tabular-nums">
        {account.code}
      </span>
      <span className="min-w-0 flex-1 truncate">{account.name}</span>
      <span className="pl-4 text-muted-foreground text-xs">
        {capitalize(subTypeLabel(account.sub_type))}
      </span>
    </Combobox.Item>
  )
}

interface AccountPickerProps {
  accounts: readonly PickedAccount[]
  value: string | null
  onValueChange: (id: string | null) => void
  className?: string
  'aria-label': string
}

/** An account, typed by code or name. Tab takes the one that is marked and goes on. */
export function AccountPicker({
  accounts,
  value,
  onValueChange,
  className,
  'aria-label': label,
}: AccountPickerProps) {
  const chosen = useMemo(() => accounts.find(({ id }) => id === value) ?? null, [accounts, value])
  const [isOpen, setIsOpen] = useState(false)
  const marked = useRef<PickedAccount | undefined>(undefined)

  // Until the accounts are there the list knows none, and would take the chosen one for cleared.
  const isReady = accounts.length > 0
  return (
    <Combobox.Root
      key={String(isReady)}
      items={accounts}
      filter={findsOption}
      value={chosen}
      onValueChange={(account: PickedAccount | null) =>
        isReady && onValueChange(account?.id ?? null)
      }
      itemToStringLabel={nameOf}
      isItemEqualToValue={(a: PickedAccount, b: PickedAccount) => a.id === b.id}
      open={isOpen}
      onOpenChange={setIsOpen}
      onItemHighlighted={(account) => {
        marked.current = account
      }}
      autoHighlight
    >
      <Combobox.Input
        aria-label={label}
        placeholder="Code or name"
        onFocus={({ target }) => target.select()}
        onKeyDown={({ key, shiftKey }) => {
          if (key !== 'Tab' || shiftKey || !isOpen || !marked.current) return
          onValueChange(marked.current.id)
          setIsOpen(false)
        }}
        className={cn(controlClass, 'h-8 truncate px-2.5', className)}
      />
      <Combobox.Portal>
        <Combobox.Positioner sideOffset={4} align="start" className="z-50">
          <Combobox.Popup
            data-overlay
            aria-label="Accounts"
            className={cn(
              popupClass,
              'max-h-[min(20rem,var(--available-height))] w-[max(var(--anchor-width),26rem)] max-w-(--available-width) overflow-y-auto p-1',
            )}
          >
            <Combobox.Empty className="px-3 py-4 text-center text-muted-foreground empty:hidden">
              No account of this name.
            </Combobox.Empty>
            <Combobox.List>
              {(account: PickedAccount) => (
                <AccountPickerItem
                  key={account.id}
                  account={account}
                  selected={account.id === value}
                  onSelect={onValueChange}
                />
              )}
            </Combobox.List>
          </Combobox.Popup>
        </Combobox.Positioner>
      </Combobox.Portal>
    </Combobox.Root>
  )
}
