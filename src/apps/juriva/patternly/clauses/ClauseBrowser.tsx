/*
 * Lists the clauses of a workspace with a search and two filters, and opens one of them in a
 * dialog. Which dialog is open lives in the address, not in state: rows and commands call `open`
 * with `clauses/…`, and what follows is matched against `new` or the loaded rows. The filters go
 * into the query, so the table gets its rows already narrowed. Copying writes a new clause and
 * then opens it; deleting asks first.
 */
import { useQuery } from '@tanstack/react-query'
import { Copy, Library, Pencil, Plus, SearchX, Trash2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useLiveRows } from '#core/data/liveRows.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { categoryName, categoryOptions, languageName, languageOptions } from '../parts/choices.ts'
import { usePatternly } from '../parts/usePatternly.ts'
import { clauseLibrary, clauses, type TemplateClause } from '../records/clauses.ts'
import { ClauseDialog } from './ClauseDialog.tsx'

const columns: Column<TemplateClause>[] = [
  {
    id: 'title',
    header: 'Clause',
    minWidth: 280,
    sort: ({ title }) => title,
    cell: ({ title, body_text }) => (
      <span className="flex min-w-0 items-baseline gap-2">
        <span className="shrink-0 font-medium">{title}</span>
        <span className="truncate text-muted-foreground text-xs">{body_text.slice(0, 120)}</span>
      </span>
    ),
  },
  {
    id: 'category',
    header: 'Category',
    width: 190,
    spare: 1,
    // Sorts by the name on show and not by the stored id, so the order matches what the reader
    // sees.
    sort: ({ category_id }) => categoryName(category_id),
    cell: ({ category_id }) => categoryName(category_id),
  },
  {
    id: 'language',
    header: 'Language',
    width: 100,
    spare: 2,
    cell: ({ language }) => languageName(language),
  },
  {
    id: 'whose',
    header: 'From',
    width: 110,
    // Gives 0 for the workspace's own clauses and 1 for standard ones, so the own come first in
    // ascending order.
    sort: ({ is_standard }) => Number(is_standard),
    cell: ({ is_standard }) => <Badge>{is_standard ? 'Standard' : 'Your own'}</Badge>,
  },
]

/** The wordings from which templates are put together. */
export default function ClauseBrowser() {
  const { workspaceId, canEdit } = usePatternly()
  const { detail: openedId, open } = useFrame()
  useLiveRows(['patternly_clauses'], 'workspace_id', workspaceId)
  const [search, setSearch] = useState('')
  // `any` stands for no filter and isn't sent to the query as a value; its key is left out below.
  const [category, setCategory] = useState('any')
  const [language, setLanguage] = useState('any')
  // The field follows each keystroke through `search`, while the query gets this settled text.
  const settled = useSettled(search)
  // Spreading `false` adds nothing, so with an empty search, category `business` and language
  // `any` this is `{ search: '', categoryId: 'business' }`. The object stays the same until one of
  // the three changes.
  const filters = useMemo(
    () => ({
      search: settled,
      ...(category !== 'any' && { categoryId: category }),
      ...(language !== 'any' && { language }),
    }),
    [settled, category, language],
  )
  const query = useQuery(clauseLibrary(workspaceId, filters))
  // Looked up among the loaded rows, so an id that isn't in them opens no dialog until the list
  // holds it.
  const shown = openedId === 'new' ? 'new' : query.data?.find(({ id }) => id === openedId)
  const add: Command = {
    id: 'template.clause.add',
    label: 'New clause',
    icon: Plus,
    shortcut: '⌘N',
    available: canEdit,
    run: () => open('clauses/new'),
  }
  useCommands([add])
  // Tells an empty result from an empty library: when narrowed the table says that nothing was
  // found, otherwise it invites the reader to add a first clause.
  const isNarrowed = Boolean(search) || category !== 'any' || language !== 'any'
  // A standard clause can be read and taken over, one's own edited, duplicated and deleted. The
  // clause id within each command id keeps the rows' commands apart.
  const commandsOf = (clause: TemplateClause): Command[] => [
    {
      id: `template.clause.edit.${clause.id}`,
      label: clause.is_standard ? 'Read' : 'Edit',
      icon: Pencil,
      run: () => open(`clauses/${clause.id}`),
    },
    {
      id: `template.clause.copy.${clause.id}`,
      label: clause.is_standard ? 'Take over' : 'Duplicate',
      icon: Copy,
      run: async () => {
        // Renamed to `code`, because `language` already is the filter's state.
        const { title, description, category_id, jurisdiction_codes, language: code } = clause
        // Built field by field, so neither the id nor `is_standard` is passed on from the source.
        // A standard clause keeps its title, while one's own “Lease” becomes “Lease (Copy)”.
        const copy = await clauses.add({
          workspace_id: workspaceId,
          title: clause.is_standard ? title : `${title} (Copy)`,
          description,
          category_id,
          jurisdiction_codes,
          language: code,
          body_tiptap: clause.body_tiptap,
          body_text: clause.body_text,
          tags: clause.tags,
          risk_level: clause.risk_level,
        })
        // Needs the id that `add` returns; if the write throws, the address stays as it was.
        open(`clauses/${copy.id}`)
      },
    },
    ...(clause.is_standard
      ? []
      : [
          {
            id: `template.clause.delete.${clause.id}`,
            label: 'Delete',
            icon: Trash2,
            destructive: true,
            run: async () => {
              const isSure = await confirm({
                title: `Delete “${clause.title}”?`,
                description: 'Templates that hold it keep their text.',
                confirmLabel: 'Delete',
                destructive: true,
              })
              // Without a yes nothing is removed.
              if (isSure) await clauses.remove(clause.id)
            },
          },
        ]),
  ]
  return (
    <>
      <Toolbar>
        <SearchField label="Search clauses" value={search} onValueChange={setSearch} />
        <Select
          aria-label="Category"
          className="w-52"
          value={category}
          onValueChange={setCategory}
          options={[{ value: 'any', label: 'All categories' }, ...categoryOptions]}
        />
        <Select
          aria-label="Language"
          className="w-40"
          value={language}
          onValueChange={setLanguage}
          options={[{ value: 'any', label: 'All languages' }, ...languageOptions]}
        />
        {canEdit && <CommandButton command={add} variant="default" className="ml-auto" />}
      </Toolbar>
      <DataTable
        label="Clauses"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={({ id }) => id}
        fill
        onOpen={({ id }) => open(`clauses/${id}`)}
        rowCommands={canEdit ? commandsOf : undefined}
        empty={
          isNarrowed ? (
            <EmptyState icon={SearchX} title="No clauses found" />
          ) : (
            <EmptyState
              icon={Library}
              title="No clauses yet"
              description="Keep the wordings that you use again and again."
              command={add}
            />
          )
        }
      />
      {shown && workspaceId && (
        <ClauseDialog
          key={openedId}
          workspaceId={workspaceId}
          clause={shown === 'new' ? undefined : shown}
          canEdit={canEdit}
          onClose={() => open('clauses')}
        />
      )}
    </>
  )
}
