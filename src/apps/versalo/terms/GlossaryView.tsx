/*
 * Shows the glossary of a workspace as a searchable table, with import, export and a dialog for
 * adding and editing. The search text and the two languages form one wish, which decides both the
 * rows on screen and what is exported. The commands are built once per render and serve the
 * toolbar, useCommands and the empty table alike. Changes need canEdit, while reading and
 * exporting don't.
 */
import { BookOpenText, Download, FileUp, Pencil, Plus, Trash2 } from 'lucide-react'
import { useRef, useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { counted } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { decodeSource } from '#lib/localisation/readSource.ts'
import { storableText } from '#lib/text.ts'
import { buildTbx, parseTbx } from '../exchange/tbx.ts'
import { LanguageFilter } from '../parts/LanguageFilter.tsx'
import { LanguagePair } from '../parts/LanguageName.tsx'
import { useVersalo } from '../parts/useVersalo.ts'
import { type GlossaryTerm, glossary } from '../records/terms.ts'
import { TermDialog } from './TermDialog.tsx'

/**
 * The most terms that go to the database in one call.
 */
const atOnce = 2000

const importTerms = (workspaceId: string, file: File) =>
  write({
    run: async () => {
      // The raw bytes are handed to decodeSource because file.text() would always read them as
      // UTF-8. The text is made storable before it is parsed, so this holds for every term taken
      // from it.
      const rows = parseTbx(storableText(decodeSource(new Uint8Array(await file.arrayBuffer()))))
      let added = 0
      // The parts go one after another: 4500 terms make calls of 2000, 2000 and 500. If one fails,
      // the later ones aren't sent, and this loop doesn't take back the earlier ones. A file
      // without terms makes no call.
      for (let start = 0; start < rows.length; start += atOnce) {
        added += await callDatabase('versalo_import_terms', {
          p_workspace_id: workspaceId,
          p_terms: rows.slice(start, start + atOnce) as never,
        })
      }
      return { added, read: rows.length }
    },
    changes: ['versalo_glossary_terms'],
    // Both numbers are told because they can differ: the database reports what it added, and read
    // counts what the file held.
    success: ({ added, read }) => `${counted(added, 'new term')} of ${counted(read, 'term')} added`,
    failure: 'The glossary could not be read',
  })

/** What things are called, and what they mustn't be called. */
export default function GlossaryView() {
  const { workspaceId, canEdit } = useVersalo()
  const [search, setSearch] = useState('')
  const [source, setSource] = useState<string>()
  const [target, setTarget] = useState<string>()
  // Holds the term in the dialog, 'new' for an empty dialog, or undefined while it is closed.
  const [edited, setEdited] = useState<GlossaryTerm | 'new'>()
  const input = useRef<HTMLInputElement>(null)
  // A language that isn't chosen adds no key at all, so it doesn't filter. The search text goes
  // through useSettled, while the field itself shows what is typed at once.
  const wish = {
    search: { text: useSettled(search), columns: ['source_term', 'target_term', 'definition'] },
    only: {
      ...(source && { source_language: source }),
      ...(target && { target_language: target }),
    },
  }
  const { query, rows, readOn } = glossary.usePages(workspaceId, wish)
  // The order matters: the third command, 'New term', is drawn as the main button and offered in
  // the empty table, both by its index 2. Whoever adds or moves a command has to adjust both
  // places.
  const commands: Command[] = [
    {
      id: 'versalo.glossary.import',
      label: 'Import TBX',
      icon: FileUp,
      available: canEdit,
      // The file input is hidden, so the command presses it to open the browser's file dialog.
      run: () => input.current?.click(),
    },
    {
      id: 'versalo.glossary.export',
      label: 'Export TBX',
      icon: Download,
      available: rows.length > 0,
      run: async () => {
        // Reads anew with the same wish, since rows may hold just the pages loaded so far. An
        // active search or language therefore narrows the export, too.
        const all = await glossary.readWished(workspaceId!, wish)
        saveTextFile('glossary.tbx', buildTbx(all, { title: 'Glossary' }), 'application/xml')
      },
    },
    {
      id: 'versalo.glossary.add',
      label: 'New term',
      icon: Plus,
      shortcut: 'n',
      available: canEdit && Boolean(workspaceId),
      run: () => setEdited('new'),
    },
  ]
  useCommands(commands)
  const columns: Column<GlossaryTerm>[] = [
    { id: 'source', header: 'Term', cell: ({ source_term }) => source_term },
    {
      id: 'target',
      header: 'Translation',
      // A forbidden term carries its badge before the text, so the badge stays in view when a long
      // translation is cut off.
      cell: ({ target_term, is_forbidden }) =>
        is_forbidden ? (
          <span className="flex min-w-0 items-center gap-1.5">
            <Badge tone="destructive">Forbidden</Badge>
            <span className="truncate">{target_term}</span>
          </span>
        ) : (
          target_term
        ),
    },
    {
      id: 'languages',
      header: 'Languages',
      width: 190,
      spare: 2,
      cell: (term) => <LanguagePair source={term.source_language} target={term.target_language} />,
    },
    { id: 'category', header: 'Subject', width: 130, spare: 1, cell: ({ category }) => category },
    {
      id: 'definition',
      header: 'Definition',
      width: 220,
      spare: 1,
      cell: ({ definition }) => definition,
    },
  ]
  return (
    <>
      <Toolbar>
        <SearchField label="Search terms" value={search} onValueChange={setSearch} />
        <LanguageFilter label="From" value={source} onValueChange={setSource} />
        <LanguageFilter label="Into" value={target} onValueChange={setTarget} />
        <span className="ml-auto flex flex-wrap gap-2">
          {commands.map((command, i) => (
            <CommandButton
              key={command.id}
              command={command}
              variant={i === 2 ? 'default' : 'outline'}
            />
          ))}
        </span>
        <input
          ref={input}
          type="file"
          hidden
          accept=".tbx,.xml"
          onChange={({ target: field }) => {
            // Closing the file dialog without a choice can leave the list empty, and then file is
            // undefined.
            const [file] = field.files ?? []
            if (file && workspaceId) void importTerms(workspaceId, file)
            // Emptied so that choosing the same file again still counts as a change. The import
            // already holds its File object and isn't affected.
            field.value = ''
          }}
        />
      </Toolbar>
      <DataTable
        label="Glossary"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={({ id }) => id}
        onOpen={canEdit ? setEdited : undefined}
        rowCommands={(term) => [
          {
            id: `versalo.term.edit.${term.id}`,
            label: 'Edit',
            icon: Pencil,
            available: canEdit,
            run: () => setEdited(term),
          },
          {
            id: `versalo.term.remove.${term.id}`,
            label: 'Delete',
            icon: Trash2,
            destructive: true,
            available: canEdit,
            run: () => glossary.remove(term.id),
          },
        ]}
        fill
        empty={
          <EmptyState
            icon={BookOpenText}
            title={search || source || target ? 'Nothing fits' : 'No terms yet'}
            description="Terms show up beside every segment in which they stand, and the checks see to it that they are used."
            command={commands[2]}
          />
        }
      />
      {readOn && (
        <Button variant="ghost" size="sm" className="shrink-0 self-center" onClick={() => readOn()}>
          Show more
        </Button>
      )}
      {edited && workspaceId && (
        <TermDialog
          workspaceId={workspaceId}
          term={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}
