/*
 * Holds the controls above the ticket list: search, whose tickets, status, order, priority and
 * tag, plus a menu for saving the view, exporting and importing. Filters and order live in the
 * shared ticket list state, not here; the controls read them from there and write back through
 * show. Local state just tells which dialog is open. Exporting is left to the parent, which
 * receives the chosen format.
 */
import { BookmarkPlus, Ellipsis, FileSpreadsheet, FileText, ListFilter, Upload } from 'lucide-react'
import { Suspense, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { lazyView } from '#core/ui/lazyView.ts'
import { DropdownMenu, MenuGroup, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Select } from '#core/ui/Select.tsx'
import { statusWords, ticketPriorities, ticketStatuses } from '#lib/support/ticket.ts'
import { type TicketFilters, type TicketSort, ticketSorts } from '#lib/support/ticketList.ts'
import { useHelpdesk, useTicketListState } from '../records/desk.ts'
import { useHelpdeskTags, useSavedTicketViews } from '../records/order.ts'
import type { Ticket } from '../records/tickets.ts'
import { SaveViewDialog } from './SaveViewDialog.tsx'

/**
 * Loaded on demand, so the import code is not fetched for those who just filter. The Suspense
 * boundary around its use keeps the loading from replacing the controls.
 */
const ImportTicketsDialog = lazyView(() => import('./ImportTicketsDialog.tsx'))

interface ListFiltersProps {
  /**
   * Used here for the tags found on these tickets, not for filtering them.
   */
  tickets: readonly Ticket[]
  onExport: (format: 'csv' | 'xlsx') => void
}

/**
 * The value 'all' stands for no restriction. The count of further filters below compares with the
 * same word, so the two have to change together.
 */
const anyOption = (label: string) => ({ value: 'all', label })

/** What the list shows, and in which order. */
export function ListFilters({ tickets, onExport }: ListFiltersProps) {
  // The order is separate from the filters: show takes it as a second argument, which the order
  // menu passes along with the unchanged filters.
  const { filters, sort, show } = useTicketListState()
  const { tags } = useHelpdeskTags()
  const { createView } = useSavedTicketViews()
  // Saving captures the filters and the order as they are at that moment, since both are handed to
  // the dialog as props.
  const [isSaving, setSaving] = useState(false)
  const [isImporting, setImporting] = useState(false)
  const { canEdit } = useHelpdesk()
  // Merges one change into the present filters, as show expects the whole set. Choosing a priority
  // thus leaves the search text, the status and the tag as they were.
  const set = (change: Partial<TicketFilters>) => show({ ...filters, ...change })
  // Joins the workspace's tags with those found on the tickets, so a tag that is on a ticket but
  // not in the workspace's list can still be chosen. The Set removes names that occur in both. The
  // plain sort goes by character code, which puts "Zebra" before "apple".
  const tagNames = [
    ...new Set([...tags.map(({ name }) => name), ...tickets.flatMap((ticket) => ticket.tags)]),
  ].sort()
  // Counts the filters hidden in the popover, from 0 to 2, so that the button shows they are
  // active. With a priority set and any tag allowed it is 1. At 0 the button shrinks to its icon,
  // and null is rendered in place of the digit.
  const further = [filters.priority, filters.tag].filter((value) => value !== 'all').length

  return (
    <div className="flex shrink-0 flex-col gap-2 border-b p-2">
      <div className="flex items-center gap-1">
        <SearchField
          label="Search tickets"
          value={filters.searchQuery}
          onValueChange={(searchQuery) => set({ searchQuery })}
          className="w-full min-w-0 flex-1"
        />
        <DropdownMenu
          align="end"
          trigger={<IconButton icon={Ellipsis} label="More" variant="ghost" />}
        >
          <MenuItem icon={BookmarkPlus} onClick={() => setSaving(true)}>
            Save this view
          </MenuItem>
          <MenuSeparator />
          <MenuGroup label="Files have no conversations">
            <MenuItem icon={FileText} onClick={() => onExport('csv')}>
              Export as CSV
            </MenuItem>
            <MenuItem icon={FileSpreadsheet} onClick={() => onExport('xlsx')}>
              Export as Excel
            </MenuItem>
          </MenuGroup>
          {canEdit && (
            <MenuItem icon={Upload} onClick={() => setImporting(true)}>
              Import tickets
            </MenuItem>
          )}
        </DropdownMenu>
      </div>
      <SegmentedControl
        label="Whose tickets"
        value={filters.whose}
        onValueChange={(whose) => set({ whose })}
        className="w-full [&>*]:flex-1 [&>*]:justify-center"
        options={[
          { value: 'mine', label: 'Mine' },
          { value: 'nobody', label: 'Unassigned' },
          { value: 'everyone', label: 'All' },
          { value: 'snoozed', label: 'Snoozed' },
        ]}
      />
      <div className="flex gap-1">
        <Select
          size="sm"
          aria-label="Status"
          className="min-w-0 flex-1"
          value={filters.status}
          onValueChange={(status) => set({ status })}
          options={[
            { value: 'unsolved', label: 'To do' },
            anyOption('Any status'),
            ...ticketStatuses.map((value) => ({ value, label: statusWords(value) })),
          ]}
        />
        <Select
          size="sm"
          aria-label="Order"
          className="min-w-0 flex-1"
          value={sort}
          onValueChange={(next) => show(filters, next)}
          options={Object.entries(ticketSorts).map(([value, label]) => ({
            value: value as TicketSort,
            label,
          }))}
        />
        <Popover
          title="Filter"
          align="end"
          className="flex w-60 flex-col gap-3"
          trigger={
            <Button
              variant="outline"
              size={further ? 'sm' : 'icon-sm'}
              aria-label={further ? `Filters, ${further} set` : 'More filters'}
            >
              <ListFilter aria-hidden />
              {further || null}
            </Button>
          }
        >
          <Field label="Priority">
            <Select
              value={filters.priority}
              onValueChange={(priority) => set({ priority })}
              options={[
                anyOption('Any priority'),
                ...ticketPriorities.map((value) => ({ value, label: statusWords(value) })),
              ]}
            />
          </Field>
          <Field label="Tag">
            <Select
              value={filters.tag}
              onValueChange={(tag) => set({ tag })}
              options={[
                anyOption('Any tag'),
                ...tagNames.map((value) => ({ value, label: value })),
              ]}
            />
          </Field>
        </Popover>
      </div>
      {/* The list stays while the dialog loads. */}
      <Suspense>
        {isImporting && <ImportTicketsDialog onClose={() => setImporting(false)} />}
      </Suspense>
      {isSaving && (
        <SaveViewDialog
          open
          onOpenChange={setSaving}
          currentFilters={filters}
          currentSortBy={sort}
          onSave={createView}
        />
      )}
    </div>
  )
}
