/*
 * Shows how much is stored in each storage area and edits the rules for uploads. The storage query
 * merges the counts from the database with a fixed list of areas, and each result becomes a card
 * that opens to browse, export or clean its files. Browsing and exporting both read through
 * readFiles, in pages of different size. Cleaning calls a server function repeatedly until it
 * reports that nothing is left, and names the same table as changed that the queries here depend
 * on.
 */
import { useQuery } from '@tanstack/react-query'
import { Download, FolderLock, FolderOpen, Globe, Lock, Trash } from 'lucide-react'
import { useState } from 'react'
import { callDatabase, callFunction } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { writeDate } from '#core/ui/dayText.ts'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { writeCsv } from '#lib/csv.ts'
import { localToday } from '#lib/day.ts'
import { plural } from '#lib/text.ts'
import { exportWhole } from '../parts/exportWhole.ts'
import { Pager } from '../parts/Pager.tsx'
import { SettingForm } from '../parts/SettingForm.tsx'
import { settingRules } from '../parts/settingRules.ts'
import { useSetting } from '../parts/useSetting.ts'

/**
 * One storage area with its totals: size is in bytes, and orphans counts the files whose workspace
 * no longer exists.
 */
interface Area {
  name: string
  is_public: boolean
  files: number
  size: number
  orphans: number
}

/** Those that every installation has, whether or not anything lies in them yet. */
const known: readonly [name: string, isPublic: boolean][] = [
  ['avatars', true],
  ['page-covers', true],
  ['block-images', true],
  ['custom-icons', true],
  ['deckora-images', true],
  ['sharewick-documents', false],
  ['postara-attachments', false],
]

/**
 * Puts the known areas first, in their fixed order, followed by others that the database reports.
 */
const storage = tableQuery<Area[]>({
  key: ['wardel-storage'],
  tables: ['stored_uploads'],
  read: async () => {
    const counted = (await callDatabase('wardel_storage', {})) as unknown as Area[]
    const names = known.map(([name]) => name)
    // The order of the spreads decides what wins: zeros first, then the counted figures, then the
    // name and visibility from the known list. An area without counts spreads undefined, which
    // adds nothing, and so shows 0 files. For a known area the fixed visibility overrides the
    // reported one; the others keep what was reported.
    return [
      ...known.map(([name, is_public]) => ({
        files: 0,
        size: 0,
        orphans: 0,
        ...counted.find((area) => area.name === name),
        name,
        is_public,
      })),
      ...counted.filter(({ name }) => !names.includes(name)),
    ]
  },
})

/**
 * As in the security panel, the type of the form's values comes from the proposal in the rules.
 */
const rule = settingRules.storage_settings
type Rules = typeof rule.proposal

/** What is stored and how much of it, and what may be. */
export default function StoragePanel() {
  const query = useQuery(storage)
  const setting = useSetting('storage_settings', rule)
  // Name of the area whose card is open. Holding a single name means that opening one card closes
  // another, and undefined means that none is open.
  const [open, setOpen] = useState<string>()
  // Both limits are edited as text under their own key. Values and edit are passed in because they
  // exist only inside the form's render function.
  const number = (
    key: 'maxUploadSizeMB' | 'userQuotaMB',
    label: string,
    values: Rules,
    edit: (change: Partial<Rules>) => void,
  ) => (
    <Field layout="row" name={key} label={label}>
      <Input
        name={key}
        inputMode="numeric"
        className="w-24 text-right tabular-nums"
        value={values[key]}
        onValueChange={(text) => edit({ [key]: text })}
      />
    </Field>
  )
  return (
    <div className="flex flex-col gap-8">
      <Section
        title="Stored files"
        description="Of all workspaces, by how many and how large they are."
      >
        <QueryView query={query} failure="The stored files could not be counted.">
          {(areas) => (
            <div className="grid grid-cols-1 items-start gap-3 @2xl/view:grid-cols-2">
              {areas.map((area) => (
                <BucketCard
                  key={area.name}
                  area={area}
                  isOpen={open === area.name}
                  onToggle={() => setOpen(open === area.name ? undefined : area.name)}
                />
              ))}
            </div>
          )}
        </QueryView>
      </Section>
      <Section
        title="Upload rules"
        description="For all files but avatars, covers, logos, agreements and pictures of newsletters, which are stored apart."
      >
        <SettingForm label="Upload rules" setting={setting}>
          {(values, edit) => (
            <SettingList>
              {number('maxUploadSizeMB', 'Largest file, in MB', values, edit)}
              {number('userQuotaMB', 'Room for each person, in MB', values, edit)}
              <Field
                name="allowedTypes"
                label="Allowed kinds"
                help="Types, wildcards and endings, with commas between them. Empty allows all."
              >
                <Input
                  name="allowedTypes"
                  value={values.allowedTypes}
                  onValueChange={(allowedTypes) => edit({ allowedTypes })}
                />
              </Field>
            </SettingList>
          )}
        </SettingForm>
      </Section>
    </div>
  )
}

/**
 * Whether the card is open belongs to the panel, so that it can keep to one open card at a time.
 */
interface BucketCardProps {
  area: Area
  isOpen: boolean
  onToggle: () => void
}

function BucketCard({ area, isOpen, onToggle }: BucketCardProps) {
  const { name, is_public, files, size, orphans } = area
  // Bytes to megabytes with one decimal: 1,572,864 bytes are 1.5 MB. The bar below sets this
  // against 100 MB, so 1.5 MB gives a fraction of 0.015.
  const megabytes = Math.round((size / 1_048_576) * 10) / 10
  const Icon = is_public ? Globe : Lock
  const Folder = is_public ? FolderOpen : FolderLock
  // Kept apart from isOpen: the file dialog is drawn outside the fold-out part, and closing it
  // leaves the card open.
  const [isBrowsing, setBrowsing] = useState(false)

  // Deletes the files of workspaces that are gone, in this area alone, after a confirmation that
  // names how many were last counted.
  const clean = async () => {
    const agreed = await confirm({
      title: `Delete ${plural(orphans, 'file')}?`,
      description: 'Their workspaces no longer exist. This can’t be taken back.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (!agreed) return
    await write({
      run: async () => {
        let removed = 0
        // The server deletes in batches and says whether more remain, so the call is made at least
        // once and repeated while hasMore holds. Answers of 500 with more and then 120 without
        // give 620. A failing call throws out of the loop, and no total is returned.
        for (let hasMore = true; hasMore; ) {
          const answer = await callFunction('wardel-clean-files', { area: name })
          removed += answer.removed
          hasMore = answer.hasMore
        }
        return removed
      },
      changes: ['stored_uploads'],
      // Reports the sum that the server answered, which can differ from the count in the question
      // if files came or went since.
      success: (removed) => `${plural(removed, 'file')} deleted`,
    })
  }

  return (
    <Card className="p-0">
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={onToggle}
        className="flex w-full items-center gap-3 rounded-lg px-4 py-3 text-left hover:bg-muted"
      >
        <Folder aria-hidden className="size-5 shrink-0 text-muted-foreground" />
        <span className="min-w-0 flex-1">
          <span className="flex items-center gap-2">
            <span className="truncate font-mono text-xs">{name}</span>
            <Badge tone={is_public ? 'success' : 'warning'}>
              <Icon aria-hidden className="size-3" /> {is_public ? 'Public' : 'Private'}
            </Badge>
          </span>
          <span className="text-muted-foreground text-xs">
            {writeFigure(files)} files · {megabytes > 0 ? `${megabytes} MB` : '< 1 MB'}
          </span>
        </span>
        <span className="w-16 shrink-0 text-right text-muted-foreground text-xs">
          <Bar fraction={megabytes / 100} className="mb-1" />
          {megabytes > 0 ? `${megabytes} MB` : 'Empty'}
        </span>
      </button>
      {isOpen && (
        <div className="flex flex-wrap gap-2 border-t px-4 py-3">
          <Button variant="outline" size="sm" disabled={!files} onClick={() => setBrowsing(true)}>
            Browse Files
          </Button>
          <Button variant="outline" size="sm" disabled={!files} onClick={() => exportFiles(name)}>
            <Download aria-hidden /> Export List
          </Button>
          <Button variant="destructive" size="sm" disabled={!orphans} onClick={clean}>
            <Trash aria-hidden /> Clean Orphans
          </Button>
          {orphans > 0 && (
            <span className="self-center text-muted-foreground text-xs">
              {plural(orphans, 'file')} of deleted workspaces
            </span>
          )}
        </div>
      )}
      {isBrowsing && <FileList area={area} onClose={() => setBrowsing(false)} />}
    </Card>
  )
}

/**
 * Carries neither a file name nor an id; folder, size in bytes and date are what the list and the
 * export have to show.
 */
interface StoredFile {
  folder: string
  size: number
  created_at: string
  is_orphan: boolean
}

/**
 * Reads one stretch of an area's files, starting at the offset from. The rows are cast, not
 * checked.
 */
const readFiles = async (area: string, from: number, size: number) =>
  (await callDatabase('wardel_files', {
    p_area: area,
    p_from: from,
    p_size: size,
  })) as unknown as StoredFile[]

/**
 * Exports the list of files, not their contents. The area becomes part of the file name, next to
 * the local date.
 */
function exportFiles(area: string): Promise<void> {
  const size = 5000
  return exportWhole<StoredFile>({
    file: `${area}-files-${localToday()}.csv`,
    // The count of rows already read serves as the next offset, so a second read starts at 5000.
    readOn: ({ length: from }) => readFiles(area, from, size),
    size,
    // Sizes stay in exact bytes and dates as the database gave them, unlike the rounded figures on
    // screen.
    toCsv: (files) =>
      writeCsv([
        ['app', 'bytes', 'stored'],
        ...files.map((file) => [file.folder, file.size, file.created_at]),
      ]),
  })
}

/** Names of files tell what is in them, and belong to their workspaces. */
function FileList({ area, onClose }: { area: Area; onClose: () => void }) {
  // The dialog is mounted anew for each opening, so browsing starts at the first page again.
  const [from, setFrom] = useState(0)
  // Area and offset are both in the key; without the offset, turning the page would show the
  // cached rows of the page before.
  const query = useQuery(
    tableQuery({
      key: ['wardel-files', area.name, from],
      tables: ['stored_uploads'],
      // The 50 here has to equal the size given to the pager below, or its steps would skip or
      // repeat files.
      read: () => readFiles(area.name, from, 50),
    }),
  )
  return (
    <Dialog
      open
      onOpenChange={onClose}
      title={area.name}
      description="Names of files are their workspaces’ own."
    >
      <DialogBody className="gap-3 pb-5">
        <QueryView query={query} failure="The files could not be loaded.">
          {(files) => (
            <ul className="divide-y">
              {files.map(({ folder, size, created_at, is_orphan }, i) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: files without their names have nothing else.
                <li key={i} className="flex justify-between gap-3 py-1.5 tabular-nums">
                  <span className="flex-1 truncate">{folder || area.name}</span>
                  {is_orphan && <Badge tone="warning">Workspace gone</Badge>}
                  <span>{writeFigure(size / 1024, 0)} KB</span>
                  <span className="text-muted-foreground">{writeDate(created_at)}</span>
                </li>
              ))}
            </ul>
          )}
        </QueryView>
        <Pager from={from} size={50} total={area.files} onChange={setFrom} />
      </DialogBody>
    </Dialog>
  )
}
