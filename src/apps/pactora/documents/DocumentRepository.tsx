/*
 * Gathers the files of a workspace's contracts into one searchable list, shown as cards or rows.
 * Two queries feed it: a paged one for the files that match the search, and one for totals that
 * ignores the search and the paging. Settled search text becomes part of the paged query's key, so
 * new words start again from the first page. Cards and rows share the same facts and buttons and
 * differ in layout alone. File kinds are worked out here by classifyAttachment, for the totals as
 * well as for each file.
 */
import { infiniteQueryOptions, useInfiniteQuery, useQuery } from '@tanstack/react-query'
import {
  Archive,
  Download,
  File,
  FileSpreadsheet,
  FileText,
  FolderOpen,
  Image,
  LayoutGrid,
  List,
  type LucideIcon,
  SearchX,
  Trash2,
} from 'lucide-react'
import { useMemo, useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import {
  type AttachmentKind,
  attachmentKinds,
  classifyAttachment,
} from '#lib/contracts/attachmentKinds.ts'
import type { Database } from '#lib/database.generated.ts'
import { formatFileSize } from '#lib/fileSize.ts'
import { sum } from '#lib/number.ts'
import { readOneOf } from '#lib/read.ts'
import { usePactora } from '../parts/usePactora.ts'
import { attachments, openAttachment } from '../records/attachments.ts'

type RepositoryDocument = Database['public']['Functions']['pactora_files']['Returns'][number]

/**
 * The Record type demands an icon for each kind, so a new attachment kind fails to compile until
 * it has one here.
 */
const icons: Record<AttachmentKind, LucideIcon> = {
  pdf: FileText,
  word: FileText,
  spreadsheet: FileSpreadsheet,
  image: Image,
  archive: Archive,
  other: File,
}
/**
 * Handed over as query metadata, because filesOf builds its options directly, while figuresOf
 * names the same tables through tableQuery.
 */
const tables = ['pactora_attachments', 'pactora_contracts']
/**
 * A page with fewer rows than this counts as the last. The number is not sent to the database, so
 * it has to agree with the page size of `pactora_files`; if that were smaller, paging would end
 * after the first page.
 */
const pageSize = 100

/**
 * Pages by time and not by offset, so a file added in the meantime does not shift the later pages.
 * The first page has no `p_before`.
 */
const filesOf = (workspaceId: string | undefined, search: string) =>
  infiniteQueryOptions({
    queryKey: ['pactora-document-repository', workspaceId ?? null, search],
    meta: { tables },
    enabled: Boolean(workspaceId),
    initialPageParam: undefined as string | undefined,
    // After 100 rows the `created_at` of the last one becomes the next `pageParam`; after 37 rows,
    // or none, the result is undefined and "Show more" disappears.
    getNextPageParam: (last: RepositoryDocument[]) =>
      last.length < pageSize ? undefined : last.at(-1)?.created_at,
    // Keeps the former results on screen while those for a new search load, so the list does not
    // vanish between words.
    placeholderData: (before) => before,
    queryFn: ({ pageParam }) =>
      callDatabase('pactora_files', {
        p_workspace_id: workspaceId ?? '',
        p_search: search,
        p_before: pageParam,
      }),
  })

/**
 * Asks for totals by group, since the loaded pages hold just a part of the files. The search text
 * is absent from the key, so typing leaves these figures untouched.
 */
const figuresOf = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['pactora-file-figures', workspaceId ?? null],
    tables: ['pactora_attachments', 'pactora_contracts'],
    enabled: Boolean(workspaceId),
    read: () => callDatabase('pactora_file_figures', { p_workspace_id: workspaceId ?? '' }),
  })

/** Every file of every contract in one place. */
export default function DocumentRepository() {
  const { workspaceId, canEdit } = usePactora()
  const { figure } = useNotation()
  const [search, setSearch] = useState('')
  // The stored layout may be absent or hold something unknown; readOneOf then falls back to the
  // grid.
  const [layout, setLayout] = useStoredValue('pactora-files', (stored) =>
    readOneOf(stored, ['grid', 'list'], 'grid'),
  )
  // The field shows `search` at once, while the query follows the value that useSettled gives
  // back.
  const query = useInfiniteQuery(filesOf(workspaceId, useSettled(search)))
  // An empty list stands in until the groups arrive, which hides the row of figures in the
  // meantime.
  const { data: groups = [] } = useQuery(figuresOf(workspaceId))
  // Stays undefined until the first page is there. QueryView can thus tell loading from an empty
  // result, which is an empty array.
  const rows = useMemo(() => query.data?.pages.flat(), [query.data])
  // Several groups can fall under one kind, so their files are added up: groups of 3 and 4 that
  // both classify as pdf give 7. Object.keys returns plain strings, hence the cast, and `as const`
  // keeps each pair a tuple.
  const counts = Object.keys(attachmentKinds).map((kind) => {
    const own = groups.filter(
      ({ file_type, ending }) => classifyAttachment(file_type, ending) === kind,
    )
    return [kind as AttachmentKind, sum(own.map(({ files }) => files))] as const
  })
  // Both components take DocProps, so either can stand in the list. Switching the layout mounts
  // the items afresh, as the component type changes.
  const Item = layout === 'grid' ? RepositoryDocCard : RepositoryDocRow
  // The query passed to QueryView is put together by hand because its data are the flattened rows,
  // not the pages. An empty result is worded by whether the field holds text: no match, or no
  // files at all.
  return (
    <>
      {groups.length > 0 && (
        <FigureRow>
          <Figure
            label="Files"
            value={figure(sum(groups.map(({ files }) => files)))}
            detail={formatFileSize(sum(groups.map(({ size }) => size)))}
          />
          {counts
            .filter(([, count]) => count > 0)
            .map(([kind, count]) => (
              <Figure key={kind} label={attachmentKinds[kind].label} value={figure(count)} />
            ))}
        </FigureRow>
      )}
      <Toolbar>
        <SearchField label="Search files" value={search} onValueChange={setSearch} />
        <SegmentedControl
          label="Layout"
          className="ml-auto"
          value={layout}
          onValueChange={setLayout}
          options={[
            { value: 'grid', name: 'Cards', label: <LayoutGrid aria-hidden /> },
            { value: 'list', name: 'List', label: <List aria-hidden /> },
          ]}
        />
      </Toolbar>
      <QueryView
        query={{ data: rows, error: query.error, refetch: query.refetch }}
        failure="The files could not be loaded."
        empty={
          search ? (
            <EmptyState icon={SearchX} title="No files found" />
          ) : (
            <EmptyState
              icon={FolderOpen}
              title="No files yet"
              description="Files are added to their contract, and all of them stand here."
            />
          )
        }
      >
        {(files) => (
          <ul
            className={
              layout === 'grid'
                ? 'grid grid-cols-[repeat(auto-fill,minmax(min(100%,14rem),1fr))] gap-3'
                : 'divide-y rounded-lg border bg-card'
            }
          >
            {files.map((doc) => (
              <Item key={doc.id} doc={doc} canEdit={canEdit} workspaceId={workspaceId ?? ''} />
            ))}
          </ul>
        )}
      </QueryView>
      {query.hasNextPage && (
        <Button
          variant="outline"
          size="sm"
          className="self-center"
          onClick={() => query.fetchNextPage()}
        >
          Show more
        </Button>
      )}
    </>
  )
}

/**
 * Shared by cards, rows and their buttons, so the props can be passed through whole.
 */
interface DocProps {
  doc: RepositoryDocument
  workspaceId: string
  canEdit: boolean
}

function DocButtons({ doc, workspaceId, canEdit }: DocProps) {
  // Removal waits for the answer to the dialog; without consent nothing is sent.
  const remove = async () => {
    const agreed = await confirm({
      title: `Delete “${doc.file_name}”?`,
      description: `It goes from “${doc.contract_title}”, too.`,
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (agreed) await attachments.remove(doc.id)
  }
  // Anyone who sees the file gets the download button. Deleting needs edit rights, and a file of
  // the kind `signed` gets no delete button even then.
  return (
    <span className="flex shrink-0">
      <IconButton
        icon={Download}
        size="icon-sm"
        label={`Download ${doc.file_name}`}
        onClick={() => openAttachment(workspaceId, doc)}
      />
      {canEdit && doc.kind !== 'signed' && (
        <IconButton
          icon={Trash2}
          size="icon-sm"
          label={`Delete ${doc.file_name}`}
          onClick={remove}
        />
      )}
    </span>
  )
}

/**
 * The name is cut to one line and carries its full text as a title. A null size is left out,
 * whereas a size of 0 is still shown, which a plain truth test would have dropped.
 */
function DocFacts({ doc }: { doc: RepositoryDocument }) {
  const { date } = useNotation()
  const { open } = useFrame()
  return (
    <>
      <p className="truncate font-medium" title={doc.file_name}>
        {doc.file_name}
      </p>
      <button
        type="button"
        className="finger-room block max-w-full truncate text-left text-muted-foreground text-xs hover:underline"
        onClick={() => open(`contracts/${doc.contract_id}`)}
      >
        {doc.contract_title}
      </button>
      <p className="mt-1 flex flex-wrap items-center gap-x-2 gap-y-1 whitespace-nowrap text-muted-foreground text-xs">
        <Badge>{attachmentKinds[classifyAttachment(doc.file_type, doc.file_name)].label}</Badge>
        <span>
          {doc.file_size !== null && formatFileSize(doc.file_size)} · {date(doc.created_at)}
        </span>
      </p>
    </>
  )
}

/**
 * Takes the whole props so that they can go on to DocButtons unchanged. The icon comes from the
 * same classification as the badge in DocFacts, so the two agree.
 */
function RepositoryDocCard(props: DocProps) {
  const { doc } = props
  const Icon = icons[classifyAttachment(doc.file_type, doc.file_name)]
  return (
    <li className="flex flex-col rounded-lg border bg-card">
      <span className="grid h-20 place-items-center border-b bg-muted/40 text-muted-foreground">
        <Icon aria-hidden className="size-7" />
      </span>
      <div className="flex min-w-0 items-start gap-1 p-3 pr-1.5">
        <div className="min-w-0 flex-1">
          <DocFacts doc={doc} />
        </div>
        <DocButtons {...props} />
      </div>
    </li>
  )
}

/**
 * The list around it draws the border and the dividing lines, so unlike the card this row has no
 * frame of its own.
 */
function RepositoryDocRow(props: DocProps) {
  const { doc } = props
  const Icon = icons[classifyAttachment(doc.file_type, doc.file_name)]
  return (
    <li className="flex items-center gap-3 px-3 py-2">
      <Icon aria-hidden className="size-5 shrink-0 text-muted-foreground" />
      <div className="min-w-0 flex-1">
        <DocFacts doc={doc} />
      </div>
      <DocButtons {...props} />
    </li>
  )
}
