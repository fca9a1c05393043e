/*
 * Lets the user pick a clause from the workspace's library and puts it into the contract's text.
 * The popover holds the editor and the open state, while the list inside loads the clauses,
 * filters them by type and title, and hands the chosen one back. Its text then goes through
 * clauseBlocks, so it arrives as paragraphs, lists and variables rather than as plain Markdown.
 */
import type { Editor } from '@tiptap/core'
import { BookPlus } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { ListSkeleton } from '#core/ui/Skeleton.tsx'
import { clauseTypeLabels, kindOf, riskLevels } from '#lib/contracts/contracts.ts'
import { clauseBlocks } from '../clauses/clauseBlocks.ts'
import { usePactora } from '../parts/usePactora.ts'
import { type ContractClause, clauses } from '../records/clauses.ts'

/**
 * A type without a label of its own is shown by its raw key, so no clause ends up nameless.
 */
const labelOf = (type: string) => clauseTypeLabels[type] ?? type

/** Puts a clause of the library at the cursor. */
export function ClauseInsertPopover({ editor }: { editor: Editor }) {
  const [isOpen, setOpen] = useState(false)
  // Picking a button in the popover takes the focus from the text, so the chain calls focus()
  // before it inserts the blocks at the editor's selection.
  const insert = (clause: ContractClause) => {
    setOpen(false)
    editor.chain().focus().insertContent(clauseBlocks(clause.body)).run()
  }
  return (
    <Popover
      open={isOpen}
      onOpenChange={setOpen}
      className="w-96"
      trigger={
        <Button variant="outline" size="sm">
          <BookPlus aria-hidden /> <span className="max-sm:sr-only">Insert Clause</span>
        </Button>
      }
    >
      {isOpen && <ClauseChoice onInsert={insert} />}
    </Popover>
  )
}

/**
 * Mounted only while the popover is open, so search and type start afresh at each opening.
 */
function ClauseChoice({ onInsert }: { onInsert: (clause: ContractClause) => void }) {
  const { workspaceId } = usePactora()
  const { rows, isLoading } = clauses.useList(workspaceId)
  const [search, setSearch] = useState('')
  const [type, setType] = useState('all')
  // Both conditions must hold, and 'all' lifts the one on type. Only the title is searched,
  // ignoring case: "liab" finds "Liability cap", but not a clause that has the word in its body
  // alone.
  const shown = rows.filter(
    ({ clause_type, title }) =>
      (type === 'all' || clause_type === type) &&
      title.toLowerCase().includes(search.toLowerCase()),
  )
  // Taken from all rows, not from those shown, so choosing one type doesn't remove the others from
  // the list.
  const types = [...new Set(rows.map(({ clause_type }) => clause_type))]
  return (
    <>
      <div className="mb-2 flex gap-2">
        <SearchField
          autoFocus
          label="Search clauses..."
          value={search}
          onValueChange={setSearch}
          className="min-w-0 flex-1"
        />
        <Select
          aria-label="Type"
          className="w-36"
          value={type}
          onValueChange={setType}
          options={[
            { value: 'all', label: 'All types' },
            ...types.map((value) => ({ value, label: labelOf(value) })),
          ]}
        />
      </div>
      <div className="-mx-1 max-h-64 overflow-y-auto">
        {isLoading && <ListSkeleton items={4} showAvatar={false} />}
        {!isLoading && shown.length === 0 && (
          <p className="px-2 py-6 text-center text-muted-foreground">
            {rows.length === 0
              ? 'No clauses in library yet. Add clauses from the Clause Library module.'
              : 'No matching clauses found.'}
          </p>
        )}
        {shown.map((clause) => {
          // A level that kindOf doesn't find in riskLevels is shown as none, so risk.label can be
          // read below.
          const risk = kindOf(riskLevels, clause.risk_level) ?? riskLevels.none
          return (
            <button
              key={clause.id}
              type="button"
              onClick={() => onInsert(clause)}
              className="block w-full rounded-md px-2 py-1.5 text-left hover:bg-accent"
            >
              <span className="flex items-center gap-2">
                <span className="truncate font-medium">{clause.title}</span>
                {clause.is_standard && <Badge>Standard</Badge>}
              </span>
              <span className="text-muted-foreground text-xs">
                {labelOf(clause.clause_type)} · {risk.label} risk
              </span>
            </button>
          )
        })}
      </div>
    </>
  )
}
