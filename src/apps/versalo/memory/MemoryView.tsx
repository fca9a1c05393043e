/*
 * Shows the translation memory of a workspace as a searchable table, with commands to import,
 * export, add and delete. The search and both language filters form one wish, which drives the
 * pages on screen as well as the export. An import runs beside the table, and its state decides
 * whether the progress bar shows and whether another may start.
 */
import { Database, Download, FileUp, Plus, Star, Trash2 } from 'lucide-react'
import { useRef, useState } from 'react'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { counted, useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { Progress } from '#core/ui/Progress.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { importMemory } from '../exchange/importMemory.ts'
import { buildTmx } from '../exchange/tmx.ts'
import { LanguageFilter } from '../parts/LanguageFilter.tsx'
import { LanguagePair } from '../parts/LanguageName.tsx'
import { useVersalo } from '../parts/useVersalo.ts'
import { type MemoryEntry, memory } from '../records/memory.ts'
import { AddTmEntryDialog } from './AddTmEntryDialog.tsx'

/** Everything that was translated and confirmed, to be used again. */
export default function MemoryView() {
  const { workspaceId, canEdit } = useVersalo()
  const { figure } = useNotation()
  const [search, setSearch] = useState('')
  const [source, setSource] = useState<string>()
  const [target, setTarget] = useState<string>()
  const [isAdding, setAdding] = useState(false)
  // Set just while an import runs. It holds the share done, from 0 to 1, and the way to stop it.
  const [coming, setComing] = useState<{ share: number; stop: () => void }>()
  const input = useRef<HTMLInputElement>(null)
  // Unset filters are left out altogether, so an empty choice does not narrow the result. The
  // search goes through useSettled first, while the field itself shows the raw text.
  const wish = {
    search: { text: useSettled(search), columns: ['source_text', 'target_text'] },
    only: {
      ...(source && { source_language: source }),
      ...(target && { target_language: target }),
    },
  }
  const { query, rows, readOn } = memory.usePages(workspaceId, wish)
  // The order counts: the toolbar gives the third command the prominent look by its index.
  const commands: Command[] = [
    {
      id: 'versalo.memory.import',
      label: 'Import TMX',
      icon: FileUp,
      available: canEdit && !coming,
      // The file input is hidden, so the command clicks it to open the file picker.
      run: () => input.current?.click(),
    },
    {
      id: 'versalo.memory.export',
      label: 'Export TMX',
      icon: Download,
      available: rows.length > 0,
      run: async () => {
        // Reads by the wish instead of using the rows on screen, which may be only the first
        // pages.
        const all = await memory.readWished(workspaceId!, wish)
        // The header names the filtered source language, or else that of the first entry. Entries
        // from another source language are still written correctly, since each such unit states
        // its own.
        saveTextFile(
          'translation-memory.tmx',
          buildTmx(all, source ?? all[0]?.source_language),
          'application/xml',
        )
      },
    },
    {
      id: 'versalo.memory.add',
      label: 'Add Entry',
      icon: Plus,
      available: canEdit && Boolean(workspaceId),
      run: () => setAdding(true),
    },
  ]
  useCommands(commands)
  // Runs one import from the first progress to the end. Each report replaces the whole state, but
  // the stop function keeps pointing to the same controller.
  const take = async (file: File) => {
    const stop = new AbortController()
    const tell = (share: number) => setComing({ share, stop: () => stop.abort() })
    // Shows the bar and disables the import command at once, before the first report comes.
    tell(0)
    // The rejection is swallowed so that the next line runs in any case. Otherwise a failed or
    // stopped import would leave the bar standing and the command disabled.
    await importMemory(workspaceId!, file, stop.signal, tell).catch(() => {})
    setComing(undefined)
  }

  const columns: Column<MemoryEntry>[] = [
    { id: 'source', header: 'Source', cell: ({ source_text }) => source_text },
    { id: 'target', header: 'Translation', cell: ({ target_text }) => target_text },
    {
      id: 'languages',
      header: 'Languages',
      width: 190,
      spare: 2,
      cell: (entry) => (
        <LanguagePair source={entry.source_language} target={entry.target_language} />
      ),
    },
    {
      id: 'quality',
      header: 'Quality',
      width: 80,
      align: 'right',
      // The star begins at 90, the same bound as on the suggestion cards.
      cell: ({ quality_score }) => (
        <span className="inline-flex items-center gap-1">
          {quality_score >= 90 && (
            <Star aria-hidden className="size-3.5 fill-current text-warning" />
          )}
          {quality_score}
        </span>
      ),
    },
    {
      id: 'usage',
      header: 'Used',
      width: 70,
      align: 'right',
      cell: ({ usage_count }) => figure(usage_count),
    },
  ]
  const remove = async (entries: readonly MemoryEntry[]) => {
    // The replacement turns the regular plural "entrys" into "entries"; the singular has nothing
    // to replace.
    const agreed = await confirm({
      title: `Delete ${counted(entries.length, 'entry').replace('entrys', 'entries')}?`,
      description: 'They are no longer proposed. Translations in projects stay as they are.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    // Nothing is deleted before the question is answered with yes.
    if (!agreed) return
    await memory.removeMany(entries, {
      noun: 'entry',
      plural: 'entries',
      nameOf: ({ source_text }) => source_text,
    })
  }
  // Serves a single row as well as a selection. The id comes from the first entry, so the commands
  // of different rows do not share one.
  const removal = (entries: readonly MemoryEntry[]): Command => ({
    id: `versalo.memory.remove.${entries[0]?.id}`,
    label: 'Delete',
    icon: Trash2,
    shortcut: 'Delete',
    destructive: true,
    available: canEdit,
    run: () => remove(entries),
  })
  return (
    <>
      <Toolbar>
        <SearchField label="Search the memory" value={search} onValueChange={setSearch} />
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
          accept=".tmx,.xml"
          onChange={({ target: field }) => {
            // The list of files can be null or empty, and then no import starts.
            const [file] = field.files ?? []
            if (file) void take(file)
            // Cleared so that choosing the same file again counts as a change and starts another
            // import.
            field.value = ''
          }}
        />
      </Toolbar>
      {coming && (
        <div className="flex shrink-0 items-center gap-3">
          <Progress className="flex-1" label="Adding pairs" value={coming.share * 100} />
          <Button size="sm" variant="outline" onClick={coming.stop}>
            Stop
          </Button>
        </div>
      )}
      <DataTable
        label="Translation memory"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={({ id }) => id}
        rowCommands={(entry) => [removal([entry])]}
        selectionCommands={canEdit ? (entries) => [removal(entries)] : undefined}
        fill
        empty={
          <EmptyState
            icon={Database}
            title={search || source || target ? 'Nothing fits' : 'The memory is empty'}
            description="Every translation that somebody confirms comes here by itself. Memories of other tools come in as TMX."
          />
        }
      />
      {readOn && (
        <Button variant="ghost" size="sm" className="shrink-0 self-center" onClick={() => readOn()}>
          Show more
        </Button>
      )}
      {isAdding && workspaceId && (
        <AddTmEntryDialog workspaceId={workspaceId} onClose={() => setAdding(false)} />
      )}
    </>
  )
}
