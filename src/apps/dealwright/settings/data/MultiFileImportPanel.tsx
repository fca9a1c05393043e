/*
 * Takes one table file for each kind of record and imports them one after another from a single
 * button. Each kind has its own useTableImport state, which its card fills and shows and the
 * columns dialog adjusts, while one useImport plans and brings in the records of all three. The
 * button appears once a file has a table, and works only when every loaded file has been read and
 * has no missing fields. The run follows the order of importEntities and closes each file after
 * its import.
 */
import { Contact, Handshake, ListChecks, type LucideIcon, X } from 'lucide-react'
import { useLayoutEffect, useRef, useState } from 'react'
import { ColumnMatching } from '#core/tables/ColumnMatching.tsx'
import { ConventionChoice } from '#core/tables/ConventionChoice.tsx'
import { tableFileKinds } from '#core/tables/openTableFile.ts'
import { RecordPreview } from '#core/tables/RecordPreview.tsx'
import { useTableImport } from '#core/tables/useTableImport.ts'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { counted, writeFigure } from '#core/ui/notation.ts'
import { Progress } from '#core/ui/Progress.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { capitalize } from '#lib/text.ts'
import { tellImported } from '../../import/ImportDialog.tsx'
import { UnknownStages } from '../../import/ImportNotes.tsx'
import { fieldsOf, type ImportEntity, importEntities } from '../../import/importFields.ts'
import { useImport } from '../../import/useImport.ts'
import { SettingsSection } from '../SettingsSection.tsx'

/**
 * The Record type makes this complete: a kind added to ImportEntity doesn't compile until it has
 * an icon and a colour here.
 */
const looks: Record<ImportEntity, { icon: LucideIcon; color: string }> = {
  contacts: { icon: Contact, color: '#0ea5e9' },
  deals: { icon: Handshake, color: '#14b8a6' },
  activities: { icon: ListChecks, color: '#f59e0b' },
}
/**
 * Taken from the hook's return type, so that the card and the dialog can be handed its whole
 * result and follow its changes.
 */
type Loaded = ReturnType<typeof useTableImport>

/** A file for each kind of record, brought in together: contacts first, so that deals find theirs. */
export function MultiFileImportPanel() {
  // The hook is called once for each kind, unconditionally and in a fixed order, as React demands.
  // A new kind needs its own line here.
  const files: Record<ImportEntity, Loaded> = {
    contacts: useTableImport(fieldsOf.contacts),
    deals: useTableImport(fieldsOf.deals),
    activities: useTableImport(fieldsOf.activities),
  }
  const importing = useImport()
  const [busy, run] = useBusy()
  // Holds the kind and not its file: the dialog looks up files[opened] at each render, and so
  // shows a changed match or convention at once.
  const [opened, setOpened] = useState<ImportEntity>()
  // Filtering keeps the order of importEntities, whatever order the files were chosen in. With
  // files for deals and activities only, the run starts with deals.
  const loaded = importEntities.filter((entity) => files[entity].table)
  // A table can be there before its records are read, so both are checked. For no files at all
  // this is true, but then the button isn't rendered.
  const isReady = loaded.every((entity) => files[entity].read && files[entity].missing.length === 0)
  const { progress } = importing

  // Each file is planned with what the one before it brought: deals find their contacts, calls their deals.
  const latest = useRef(importing)
  // Without a dependency list this runs after every commit, so the ref holds the importing of the
  // newest render. The importAll that a click started keeps the variables of its own render and
  // could not see it otherwise.
  useLayoutEffect(() => {
    latest.current = importing
  })

  // Works through the files as they stood at the click: loaded and files belong to that render, so
  // closing one file doesn't shift the loop or skip the next.
  const importAll = async () => {
    for (const entity of loaded) {
      const { read, table, close } = files[entity]
      // Read from the ref inside the loop, because the renders during the await before may have
      // replaced it. Taken once before the loop, it would plan deals without the contacts just
      // brought in.
      const { run: bringIn } = latest.current
      // The fallbacks are for the types: a kind is in loaded only with a table, and the button
      // stays disabled until each of them has been read.
      const { added, known } = await bringIn(entity, read?.records ?? [], table?.name ?? '')
      toast.success(tellImported(entity, added, known))
      // Reached only after success. If bringIn rejects, the loop ends here, and the failed file
      // and those after it stay loaded for another try.
      close()
    }
  }
  return (
    <SettingsSection
      title="Import Several Files at Once"
      description="One file for each kind of record, as another CRM exports them. Columns are matched by their names."
    >
      <div className="grid grid-cols-1 gap-3 sm:grid-cols-3">
        {importEntities.map((entity) => (
          <FileCard
            key={entity}
            entity={entity}
            file={files[entity]}
            onColumns={() => setOpened(entity)}
          />
        ))}
      </div>
      {progress && (
        <Progress
          label="Importing"
          value={progress.done}
          max={progress.of}
          valueText={`${writeFigure(progress.done)} of ${writeFigure(progress.of)}`}
        />
      )}
      {loaded.length > 0 && (
        <div className="flex items-center gap-3">
          <Button disabled={!isReady} busy={busy} onClick={() => run(importAll)}>
            Import {loaded.map((entity) => entity).join(', ')}
          </Button>
          <p className="text-muted-foreground text-xs">
            Nobody is written to because of it, and no rule acts.
          </p>
        </div>
      )}
      {opened && (
        <ColumnsDialog
          entity={opened}
          file={files[opened]}
          importing={importing}
          onClose={() => setOpened(undefined)}
        />
      )}
    </SettingsSection>
  )
}

interface FileCardProps {
  entity: ImportEntity
  file: Loaded
  onColumns: () => void
}

/**
 * Shows one state at a time, in this order: a failure, reading, the rows read, no file. A table
 * without records still counts as reading, so the card doesn't claim in between that nothing was
 * uploaded.
 */
function FileCard({ entity, file, onColumns }: FileCardProps) {
  const chooser = useRef<HTMLInputElement>(null)
  const { icon: Icon, color } = looks[entity]
  const { table, read, failure, reading, missing, close, open } = file
  // Counts rows, not problems, as one row can have several: problems in rows 4, 4 and 9 make 2.
  // Before anything is read the set is empty and the count 0.
  const problems = new Set(read?.problems.map(({ row }) => row)).size
  return (
    <div className="flex min-w-0 flex-col gap-2 rounded-md border p-3">
      <p className="flex items-center gap-2 font-medium">
        <Icon aria-hidden className="size-4" style={{ color }} />
        <span className="flex-1">{capitalize(entity)}</span>
        {table && (
          <IconButton icon={X} size="icon-sm" label={`Clear the ${entity} file`} onClick={close} />
        )}
      </p>
      <p className="min-h-8 text-xs">
        {failure ? (
          <span className="text-destructive">{failure}</span>
        ) : reading || (table && !read) ? (
          'Reading…'
        ) : read ? (
          <>
            <span className="text-success">{writeFigure(read.records.length)} rows loaded</span>
            {problems > 0 && (
              <span className="block text-warning">{counted(problems, 'row')} can’t be read</span>
            )}
            {missing.length > 0 && (
              <span className="block text-destructive">
                No column for {missing.map(({ label }) => label).join(', ')}
              </span>
            )}
          </>
        ) : (
          <span className="text-muted-foreground">No file uploaded yet</span>
        )}
      </p>
      <div className="mt-auto flex flex-wrap gap-1.5">
        <Button variant="outline" size="sm" onClick={() => chooser.current?.click()}>
          {table ? 'Replace' : 'Upload'}
        </Button>
        {table && (
          <Button variant="ghost" size="sm" onClick={onColumns}>
            Preview
          </Button>
        )}
      </div>
      <input
        ref={chooser}
        type="file"
        hidden
        aria-label={`File of ${entity}`}
        accept={tableFileKinds}
        onChange={({ target }) => {
          // When no file comes with the event, chosen is undefined and the file loaded before
          // stays as it is.
          const [chosen] = target.files ?? []
          if (chosen) void open(chosen)
          // The same file can be chosen again.
          target.value = ''
        }}
      />
    </div>
  )
}

interface ColumnsDialogProps {
  entity: ImportEntity
  file: Loaded
  importing: ReturnType<typeof useImport>
  onClose: () => void
}

/** Which column was taken for what, and what came of it. */
function ColumnsDialog({ entity, file, importing, onClose }: ColumnsDialogProps) {
  // Worked out at each render from the records as now matched, so the notes follow a changed
  // column without being stored. There is no plan until the file has been read; the defaults below
  // then leave the notices empty.
  const plan = file.read && importing.planOf(entity, file.read.records)
  const { notes = [], unknownStages = [] } = plan ?? {}
  return (
    <Dialog open size="lg" title={`Columns of ${file.table?.name}`} onOpenChange={onClose}>
      <DialogBody>
        {notes.length > 0 && <Notice tone="warning">{notes.join(' ')}</Notice>}
        <UnknownStages names={unknownStages} importing={importing} />
        <ColumnMatching {...file} onMatch={file.setMatch} />
        {file.table && (
          <ConventionChoice
            settled={file.table.conventions}
            value={file.conventions}
            onValueChange={file.setConventions}
          />
        )}
        <div className="flex h-80 shrink-0 flex-col">
          <RecordPreview {...file} />
        </div>
      </DialogBody>
      <DialogFooter>
        <DialogClose>Done</DialogClose>
      </DialogFooter>
    </Dialog>
  )
}
