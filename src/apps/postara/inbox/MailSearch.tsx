/*
 * Draws the search field of a mailbox and two menus that fill it again: recent searches, kept on
 * the device, and saved ones, kept as named records. The text itself belongs to the caller, and
 * typing, picking a recent entry and applying a saved one all go through the same onChange. A text
 * enters the recent list on Enter or when the field loses focus, not on every letter.
 */
import { Bookmark, History, Search, Trash2, X } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { defineRecords } from '#core/data/records.ts'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { Spinner } from '#core/ui/Spinner.tsx'
import { toast } from '#core/ui/toast.tsx'
import { readList } from '#lib/read.ts'
import { useMailAccounts } from '../records/accounts.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'

/**
 * Records belong to an account by account_id, which is why save has to fill that field in.
 */
const savedSearches = defineRecords({
  table: 'postara_saved_searches',
  key: 'postara-saved-searches',
  scope: 'account_id',
  order: [['name', 'asc']],
})

/**
 * Upper limit of the recent list; the oldest entry drops out when a ninth is recorded.
 */
const mostRecent = 8

/** What was looked for lately in a mailbox, on this device. */
export function useRecentSearches(accountId: string | null) {
  // The key names the account, so mailboxes do not mix their searches. Stored content may have any
  // shape, so whatever is not a string is dropped before use.
  const [recent, store] = useStoredValue(`postara_searches_${accountId}`, (stored) =>
    readList(stored).filter((each): each is string => typeof each === 'string'),
  )
  // Compares without regard to case, so recording and removing treat Invoice and invoice as one
  // search.
  const others = (text: string) =>
    recent.filter((each) => each.toLowerCase() !== text.toLowerCase())
  return {
    recent,
    // Runs of spaces shrink to one, and blank text is ignored. With "invoice march" already
    // stored, "  Invoice   March " puts "Invoice March" in front and drops the older spelling, so
    // a repeated search moves up and is not listed twice.
    record: (text: string) => {
      const plain = text.replace(/\s+/g, ' ').trim()
      if (plain) store([plain, ...others(plain)].slice(0, mostRecent))
    },
    remove: (text: string) => store(others(text)),
    clear: () => store([]),
  }
}

/**
 * The parent owns value and must pass back what onChange reports. The children stand between the
 * recent and the saved searches.
 */
interface MailSearchProps {
  value: string
  onChange: (text: string) => void
  children: ReactNode
}

/** The search field with what was sought before. */
export function MailSearch({ value, onChange, children }: MailSearchProps) {
  const { t } = useMailLocale()
  const { accountId } = useMailAccounts()
  const { recent, record, remove } = useRecentSearches(accountId)
  return (
    <div className="flex items-center gap-1">
      <div className="relative min-w-0 flex-1">
        <Search aria-hidden className="absolute start-2.5 top-2 size-4 text-muted-foreground" />
        <Input
          type="search"
          data-postara-search=""
          aria-label={t('search.label')}
          placeholder={t('search.placeholder')}
          className="ps-8"
          value={value}
          onValueChange={onChange}
          onBlur={() => record(value)}
          onKeyDown={(event) => {
            // Leaving the field afterwards records the same text again, which does no harm because
            // record replaces its earlier copy.
            if (event.key === 'Enter') record(value)
            // Empties the search and gives the keyboard back to the list. Losing focus also runs
            // onBlur, so this way out passes through record too.
            if (event.key === 'Escape') {
              onChange('')
              event.currentTarget.blur()
            }
          }}
        />
      </div>
      <Popover
        trigger={<IconButton variant="ghost" icon={History} label={t('search.recent')} />}
        title={t('search.recent')}
        className="w-72"
      >
        {recent.length === 0 && <p className="text-muted-foreground">{t('search.noRecent')}</p>}
        {recent.map((text) => (
          <div key={text} className="flex">
            <Button
              variant="ghost"
              size="sm"
              className="min-w-0 flex-1 justify-start"
              onClick={() => onChange(text)}
            >
              <span className="truncate">{text}</span>
            </Button>
            <IconButton
              variant="ghost"
              size="icon-sm"
              icon={X}
              label={t('search.forget', { text })}
              onClick={() => remove(text)}
            />
          </div>
        ))}
      </Popover>
      {children}
      {accountId && <SavedSearchesMenu accountId={accountId} query={value} onApply={onChange} />}
    </div>
  )
}

/**
 * The query is what stands in the search field right now. It is both what save stores and what
 * onApply replaces.
 */
interface SavedSearchesMenuProps {
  accountId: string
  query: string
  onApply: (query: string) => void
}

/**
 * Lists the account's saved searches and stores the current one under a name. It is drawn only
 * with an account at hand, so accountId is never null here.
 */
function SavedSearchesMenu({ accountId, query, onApply }: SavedSearchesMenuProps) {
  const { t } = useMailLocale()
  // The popover's state is held here so that picking a search can close it.
  const [isOpen, setOpen] = useState(false)
  const [name, setName] = useState('')
  const { rows, isLoading } = savedSearches.useList(accountId)
  // Both checks are needed although the button is disabled without a query: Enter in the name
  // field comes here directly, and the button does not look at the name.
  const save = async () => {
    if (!name.trim()) return toast.error(t('savedSearches.errName'))
    if (!query.trim()) return toast.error(t('savedSearches.errQuery'))
    const row = { account_id: accountId, name: name.trim(), query: query.trim() }
    // The name is emptied only once the record is stored. After a failure it stays in the field,
    // and the rejection ends in the second handler.
    await savedSearches.add(row).then(
      () => {
        setName('')
        toast.success(t('savedSearches.toastSaved'))
      },
      () => {},
    )
  }
  return (
    <Popover
      trigger={<IconButton variant="ghost" icon={Bookmark} label={t('savedSearches.trigger')} />}
      title={t('savedSearches.heading')}
      open={isOpen}
      onOpenChange={setOpen}
      className="w-80"
    >
      {isLoading ? (
        <Spinner />
      ) : (
        rows.length === 0 && <p className="text-muted-foreground">{t('savedSearches.empty')}</p>
      )}
      {rows.map((saved) => (
        <div key={saved.id} className="flex items-center">
          <Button
            variant="ghost"
            className="h-auto min-w-0 flex-1 justify-start py-1 text-start"
            onClick={() => {
              // Puts the stored text into the search field, from where it runs like typed text,
              // and then closes the menu.
              onApply(saved.query)
              setOpen(false)
            }}
          >
            <span className="grid min-w-0">
              <span className="truncate">{saved.name}</span>
              <span className="truncate text-muted-foreground text-xs">{saved.query}</span>
            </span>
          </Button>
          <IconButton
            variant="ghost"
            size="icon-sm"
            icon={Trash2}
            label={t('savedSearches.deleteAria', { name: saved.name })}
            onClick={() => savedSearches.remove(saved.id)}
          />
        </div>
      ))}
      <div className="mt-3 grid gap-2 border-t pt-3">
        <p className="font-medium">{t('savedSearches.saveTitle')}</p>
        <div className="flex gap-2">
          <Input
            value={name}
            onValueChange={setName}
            placeholder={t('savedSearches.namePlaceholder')}
            aria-label={t('savedSearches.namePlaceholder')}
            onKeyDown={(event) => event.key === 'Enter' && save()}
          />
          <Button disabled={!query.trim()} onClick={save}>
            {t('common.save')}
          </Button>
        </div>
        <p className="truncate text-muted-foreground text-xs">
          {query.trim() || t('savedSearches.hint')}
        </p>
      </div>
    </Popover>
  )
}
