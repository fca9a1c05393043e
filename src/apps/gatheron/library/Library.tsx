/*
 * Shows either one recording or the library, depending on whether the frame carries a detail. The
 * library reads recordings, folders, tags and the links between recordings and tags separately,
 * and joins them in memory. One filtered list feeds both the table and the cards, and one function
 * builds the commands for a row, a card and a selection, so these stay alike. Search, filters,
 * layout and the open dialog are local state, while changes to recordings go through the functions
 * of the records module.
 */
import { useQuery } from '@tanstack/react-query'
import { AudioLines, Folder, FolderPlus, Lock, Mic, Star, Tag, Trash2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import { cn } from '#core/ui/cn.ts'
import type { Command } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { formatShortcutForPlatform } from '#core/ui/platform.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Select } from '#core/ui/Select.tsx'
import { formatFileSize } from '#lib/fileSize.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { matchesSearch } from '#lib/text.ts'
import { writeLength } from '../parts/length.ts'
import { RecordingStatus } from '../parts/RecordingStatus.tsx'
import { useBeginning } from '../parts/recording.ts'
import { useGatheron } from '../parts/useGatheron.ts'
import { UnfinishedTakes } from '../recorder/UnfinishedTakes.tsx'
import { RecordingDetail } from '../recording/RecordingDetail.tsx'
import {
  changeRecordings,
  deleteRecordings,
  folders,
  type MeetingRecording,
  moveRecordings,
  type RecordingTag,
  recordingTags,
  tags,
  toggleRecordingTag,
  useRecordings,
} from '../records/recordings.ts'
import { DeletedRecordings } from './DeletedRecordings.tsx'
import { type FolderPlace, folderTree } from './folderTree.ts'
import { TagsDialog } from './TagsDialog.tsx'

/**
 * The const assertions keep the values as the literals list and grid, so the control's value fits
 * setLayout without a cast.
 */
const layouts = [
  { value: 'list' as const, label: 'List' },
  { value: 'grid' as const, label: 'Cards' },
]

/**
 * The key remounts the detail when another recording is opened, so no state of the previous one
 * carries over. Opening a recording also unmounts the library, so search, filters and layout are
 * back at their defaults on return.
 */
export default function Library() {
  const { detail, open } = useFrame()
  return detail ? (
    <RecordingDetail key={detail} id={detail} onBack={() => open('library')} />
  ) : (
    <RecordingLibrary />
  )
}

/** All recordings of the workspace, by folder and tag. */
function RecordingLibrary() {
  // canEdit decides about the commands for stars, moves and tags. Deleting goes by userId and
  // isAdmin instead, in mayDelete.
  const { workspaceId, userId, canEdit, isAdmin } = useGatheron()
  const { open } = useFrame()
  const { record } = useBeginning()
  const { shortMoment } = useNotation()
  const query = useRecordings(workspaceId)
  const { rows: allFolders } = folders.useList(workspaceId)
  const { rows: allTags } = tags.useList(workspaceId)
  // Pairs of recording and tag ids. With the empty default the library can be drawn before they
  // arrive, just without tags.
  const { data: links = [] } = useQuery(recordingTags(workspaceId))
  const [layout, setLayout] = useState<'list' | 'grid'>('list')
  const [search, setSearch] = useState('')
  // Holds one of three things: an empty string for all folders, the word starred, or the id of a
  // folder. Code that needs a real folder must look it up in the list first, as is done for folder
  // further down.
  const [folderId, setFolderId] = useState('')
  const [tagId, setTagId] = useState('')
  // One value for both dialogs, so at most one is open at a time; undefined means none.
  const [dialog, setDialog] = useState<'folder' | 'tags'>()
  // Groups the tags by recording once, so that filter, cells and commands can look them up by id
  // without going through all links again.
  const tagsBy = useMemo(() => {
    const known = new Map(allTags.map((tag) => [tag.id, tag]))
    return Map.groupBy(
      links.flatMap(({ recording_id, tag_id }) => {
        // A link whose tag is not in the list, for instance while the tags are still loading, is
        // dropped: flatMap adds nothing for an empty array.
        const tag = known.get(tag_id)
        return tag ? [{ recording_id, tag }] : []
      }),
      ({ recording_id }) => recording_id,
    )
  }, [allTags, links])
  // A recording without known tags has no group in the map, hence the fallback to an empty list.
  const tagsOf = ({ id }: MeetingRecording) => tagsBy.get(id)?.map(({ tag }) => tag) ?? []
  // The same list fills the folder filter, the move commands and the dialog for a new folder, so
  // all three show the folders in one order and with the same labels.
  const tree = useMemo(() => folderTree(allFolders), [allFolders])
  // The ids of those folders whose path includes the chosen one, so a recording in a folder
  // further down counts as inside it. The set is not consulted for all folders or for starred; the
  // filter settles those cases first.
  const inFolder = useMemo(
    () => new Set(tree.filter(({ path }) => path.includes(folderId)).map(({ id }) => id)),
    [tree, folderId],
  )
  // Decides which empty state is shown: no match, with a way to reset, or no recordings at all.
  // Spaces alone do not count as a search.
  const isNarrowed = Boolean(search.trim() || folderId || tagId)
  // Stays undefined until the query has data, which keeps loading apart from an empty result.
  // Search, folder and tag must all agree, and a folder or tag that is not chosen lets everything
  // pass. A recording whose folder_id is null never shows under a folder, but can show under
  // starred.
  const rows = query.data?.filter(
    (recording) =>
      matchesSearch(search, [recording.title]) &&
      (!folderId ||
        (folderId === 'starred'
          ? recording.is_starred
          : recording.folder_id !== null && inFolder.has(recording.folder_id))) &&
      (!tagId || tagsOf(recording).some(({ id }) => id === tagId)),
  )
  // Whoever created a recording may delete it. An admin may also delete those of others, unless
  // they are private.
  const mayDelete = ({ created_by, is_private }: MeetingRecording) =>
    created_by === userId || (isAdmin && !is_private)

  // Builds the commands for one recording or for a selection. Rows and cards pass a list of one,
  // and the table passes its selection through the same function, so a new command has to make
  // sense for several recordings or be limited to one, as the tag commands are.
  const commandsOf = (chosen: MeetingRecording[]): Command[] => {
    const ids = chosen.map(({ id }) => id)
    // Can be undefined as far as the types know. Testing it together with the length lets the tag
    // commands use it without a cast.
    const [only] = chosen
    // Ends each command id, so that the commands of different rows do not share one. A selection
    // of several uses the word selected in place of an id.
    const key = ids.length === 1 ? ids[0] : 'selected'
    // A mixed selection counts as not starred. With two of three starred the command reads Star
    // and stars all three; after that it reads Remove star.
    const isStarred = chosen.every(({ is_starred }) => is_starred)
    return [
      {
        id: `gatheron.star.${key}`,
        label: isStarred ? 'Remove star' : 'Star',
        icon: Star,
        available: canEdit,
        // Sets one value for all chosen recordings instead of flipping each, so a mixed selection
        // ends up uniform.
        run: () => changeRecordings(ids, { is_starred: !isStarred }),
      },
      ...[{ id: null, label: 'Root (no folder)' }, ...tree].map((folder) => ({
        id: `gatheron.move.${folder.id}.${key}`,
        label: `Move to ${folder.label}`,
        icon: Folder,
        group: 'Move to Folder',
        available:
          canEdit &&
          allFolders.length > 0 &&
          chosen.some(({ folder_id }) => folder_id !== folder.id),
        // The target is null for the root, the same value a recording without a folder has, so the
        // comparison above needs no special case. Recordings that are all in the target already
        // are not offered the move, but a single one elsewhere is enough to offer it.
        run: () => moveRecordings(chosen, folder.id),
      })),
      ...(ids.length === 1 && only
        ? allTags.map((tag) => {
            // Puts the tick in the label and tells the toggle the current state, so both must come
            // from the same check.
            const isCarried = tagsOf(only).some(({ id }) => id === tag.id)
            return {
              id: `gatheron.tag.${tag.id}.${key}`,
              label: isCarried ? `✓ ${tag.name}` : tag.name,
              icon: Tag,
              group: 'Tags',
              available: canEdit,
              run: () => toggleRecordingTag(only.id, tag.id, isCarried),
            }
          })
        : []),
      {
        id: `gatheron.delete.${key}`,
        label: 'Delete',
        icon: Trash2,
        destructive: true,
        shortcut: 'Delete',
        available: chosen.every(mayDelete),
        // Offered only if each chosen recording may be deleted. One that may not be takes the
        // command away from the whole selection.
        run: () => deleteRecordings(ids),
      },
    ]
  }

  // Where a column has sort, it gives the raw value and not the text of the cell, so lengths and
  // sizes are compared as numbers.
  const columns: Column<MeetingRecording>[] = [
    {
      id: 'title',
      header: 'Recording',
      minWidth: 180,
      cell: (recording) => (
        <span className="inline-flex max-w-full items-center gap-1.5">
          <span dir="auto" className="truncate">
            {recording.title}
          </span>
          {recording.is_starred && (
            <Star aria-label="Starred" className="size-3.5 shrink-0 fill-warning text-warning" />
          )}
          {recording.is_private && (
            <Lock
              aria-label="Only you and those you share it with"
              className="size-3.5 shrink-0 text-muted-foreground"
            />
          )}
        </span>
      ),
      sort: ({ title }) => title,
    },
    {
      id: 'tags',
      header: 'Tags',
      width: 170,
      spare: 1,
      // Two badges at most, and a count for the rest, within the set width; a card has room for
      // three.
      cell: (recording) => <TagBadges tags={tagsOf(recording)} most={2} />,
    },
    {
      id: 'when',
      header: 'Recorded',
      width: 140,
      // The table shows and sorts by recorded_at, whereas the cards tell their age from
      // created_at.
      cell: ({ recorded_at }) => shortMoment(recorded_at),
      sort: ({ recorded_at }) => recorded_at,
    },
    {
      id: 'length',
      header: 'Length',
      align: 'right',
      width: 90,
      // Null leaves the cell empty, as React renders nothing for false. A length of 0 is still
      // written here, while the cards leave it out.
      cell: ({ duration_seconds }) => duration_seconds !== null && writeLength(duration_seconds),
      sort: ({ duration_seconds }) => duration_seconds,
    },
    {
      id: 'size',
      header: 'Size',
      align: 'right',
      width: 90,
      spare: 1,
      // The comparison is needed: with the bare number before the operator, a size of 0 would be
      // printed as 0.
      cell: ({ file_size }) => file_size > 0 && formatFileSize(file_size),
      sort: ({ file_size }) => file_size,
    },
    {
      id: 'status',
      header: 'Text',
      width: 140,
      spare: 2,
      cell: ({ status }) => <RecordingStatus status={status} />,
    },
  ]
  // Undefined for all folders and for starred. That hides the button for deleting a folder and
  // leaves a new folder without a preset parent.
  const folder = allFolders.find(({ id }) => id === folderId)
  // Asks first, removes next and resets the filter last. If the removal is rejected, the last step
  // is not reached and the filter stays on the folder.
  const removeFolder = async () => {
    if (!folder) return
    const agreed = await confirm({
      title: `Delete the folder “${folder.name}”?`,
      description: 'Its recordings stay, without a folder. Folders in it stay, too.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (!agreed) return
    await folders.remove(folder.id)
    // Without this the filter would go on holding the id of a folder that was removed.
    setFolderId('')
  }
  // Shared by both layouts. A narrowed list offers to show everything again; a library that is
  // empty offers recording, and only to those who may edit.
  const empty = isNarrowed ? (
    <EmptyState
      icon={AudioLines}
      title="No recordings match"
      description={`To find what was said, press ${formatShortcutForPlatform('⌘K')}.`}
      actionLabel="Show all"
      onAction={() => {
        // All three have to be cleared, since isNarrowed holds while any one of them is set.
        setSearch('')
        setFolderId('')
        setTagId('')
      }}
    />
  ) : (
    <EmptyState
      icon={Mic}
      title="No recordings yet"
      description="Record a meeting or upload one, and find again what was said."
      {...(canEdit && { actionLabel: 'Start Live Meeting', onAction: record })}
    />
  )
  // The table takes the filtered rows beside the query. The cards get an object with those rows as
  // data and the query's own error and refetch, so both layouts show the same rows and the same
  // failure. For the cards, commands are dropped only when available is exactly false; one that
  // leaves it undefined stays.
  return (
    <>
      <UnfinishedTakes />
      <Toolbar>
        <SearchField
          label="Search titles"
          value={search}
          onValueChange={setSearch}
          className="w-64"
        />
        <Select
          aria-label="Folder"
          className="w-44"
          value={folderId}
          onValueChange={setFolderId}
          options={[
            { value: '', label: 'All folders' },
            { value: 'starred', label: 'Starred' },
            ...tree.map(({ id, label }) => ({ value: id, label })),
          ]}
        />
        {allTags.length > 0 && (
          <Select
            aria-label="Tag"
            className="w-36"
            value={tagId}
            onValueChange={setTagId}
            options={[
              { value: '', label: 'All tags' },
              ...allTags.map(({ id, name }) => ({ value: id, label: name })),
            ]}
          />
        )}
        <SegmentedControl
          label="Layout"
          options={layouts}
          value={layout}
          onValueChange={setLayout}
        />
        {canEdit && (
          <div className="ml-auto flex flex-wrap justify-end gap-2">
            <DeletedRecordings workspaceId={workspaceId} />
            {folder && (
              <Button variant="ghost" className="text-destructive" onClick={removeFolder}>
                Delete folder
              </Button>
            )}
            <Button variant="outline" onClick={() => setDialog('folder')}>
              <FolderPlus aria-hidden /> New folder
            </Button>
            <Button variant="outline" onClick={() => setDialog('tags')}>
              <Tag aria-hidden /> Tags
            </Button>
          </div>
        )}
      </Toolbar>
      {layout === 'list' ? (
        <DataTable
          label="Recordings"
          columns={columns}
          rows={rows}
          query={query}
          rowId={({ id }) => id}
          onOpen={({ id }) => open(`library/${id}`)}
          rowCommands={(recording) => commandsOf([recording])}
          selectionCommands={commandsOf}
          fill
          empty={empty}
        />
      ) : (
        <QueryView
          query={{ data: rows, error: query.error, refetch: query.refetch }}
          failure="The recordings could not be loaded."
          isEmpty={(all) => all.length === 0}
          empty={empty}
        >
          {(all) => (
            <ul className="grid gap-3 @xl/view:grid-cols-2 @4xl/view:grid-cols-3">
              {all.map((recording) => (
                <li key={recording.id}>
                  <RecordingCard
                    recording={recording}
                    tags={tagsOf(recording)}
                    onOpen={() => open(`library/${recording.id}`)}
                    commands={commandsOf([recording]).filter(
                      ({ available }) => available !== false,
                    )}
                    onStar={() =>
                      changeRecordings([recording.id], { is_starred: !recording.is_starred })
                    }
                  />
                </li>
              ))}
            </ul>
          )}
        </QueryView>
      )}
      {dialog === 'folder' && workspaceId && (
        <NewFolder
          workspaceId={workspaceId}
          folders={tree}
          parent={folder?.id}
          onClose={() => setDialog(undefined)}
        />
      )}
      {dialog === 'tags' && workspaceId && (
        <TagsDialog workspaceId={workspaceId} onClose={() => setDialog(undefined)} />
      )}
    </>
  )
}

/**
 * Shows the first badges and counts the rest: five tags with most at 2 give two badges and +2 more
 * than one, written as +3. When there are no more tags than most, no count follows.
 */
export function TagBadges({
  tags: carried,
  most,
}: {
  /**
   * Called carried inside the function, because tags is already the name of an import here.
   */
  tags: readonly RecordingTag[]
  most: number
}) {
  return (
    <span className="inline-flex max-w-full items-center gap-1">
      {carried.slice(0, most).map(({ id, name, color }) => (
        <Badge key={id} tone="outline">
          <span
            aria-hidden
            style={{ background: color }}
            className="size-2 shrink-0 rounded-full"
          />
          <span className="truncate">{name}</span>
        </Badge>
      ))}
      {carried.length > most && <Badge>{`+${carried.length - most}`}</Badge>}
    </span>
  )
}

interface RecordingCardProps {
  recording: MeetingRecording
  tags: readonly RecordingTag[]
  /**
   * The library has already taken out the ones that are not available.
   */
  commands: Command[]
  onOpen: () => void
  onStar: () => unknown
}

/**
 * The title button stretches an invisible layer over the whole card, so a click anywhere opens the
 * recording. The star and the menu are positioned one level above that layer; without it their
 * clicks would open the recording instead.
 */
function RecordingCard({ recording, tags: carried, commands, onOpen, onStar }: RecordingCardProps) {
  // A length of null or 0 leaves just the age in the line below the title.
  const { title, status, is_starred, created_at, duration_seconds } = recording
  return (
    <Card interactive className="relative flex h-full flex-col gap-2">
      <div className="flex items-start gap-2">
        <AudioLines
          aria-hidden
          className={cn(
            'mt-0.5 size-4 shrink-0',
            status === 'ready' ? 'text-primary' : 'text-muted-foreground',
          )}
        />
        <button
          type="button"
          onClick={onOpen}
          className="min-w-0 flex-1 truncate text-left font-medium after:absolute after:inset-0"
        >
          {title}
        </button>
        <button
          type="button"
          aria-label={is_starred ? 'Remove star' : 'Star'}
          aria-pressed={is_starred}
          onClick={onStar}
          className="finger-room relative z-1"
        >
          <Star
            className={cn(
              'size-4',
              is_starred ? 'fill-warning text-warning' : 'text-muted-foreground',
            )}
          />
        </button>
        <span className="relative z-1 -my-1">
          <CommandMenu commands={commands} label={`Actions for ${title}`} />
        </span>
      </div>
      <p className="text-muted-foreground text-xs">
        {timeAgo(created_at, new Date())}
        {duration_seconds ? ` · ${writeLength(duration_seconds)}` : ''}
      </p>
      <div className="mt-auto flex items-center justify-between gap-2">
        <RecordingStatus status={status} />
        <TagBadges tags={carried} most={3} />
      </div>
    </Card>
  )
}

interface NewFolderProps {
  workspaceId: string
  folders: readonly FolderPlace[]
  /** The one that is open. */
  parent: string | undefined
  onClose: () => void
}

/**
 * Asks for a name and a parent and adds the folder. The choice of parent is left out while there
 * are no folders, and the new one then goes to the root.
 */
function NewFolder({ workspaceId, folders: known, parent, onClose }: NewFolderProps) {
  const [name, setName] = useState('')
  // Starts with the folder chosen in the library. useState reads this once, so a later change of
  // parent does not reach an open dialog.
  const [parentId, setParentId] = useState(parent ?? '')
  return (
    <FormDialog
      title="New folder"
      submitLabel="Create"
      size="sm"
      onClose={onClose}
      onSubmit={async () => {
        // The key of the returned object matches the name of the field below, which ties the
        // message to it. A name of spaces alone is refused before anything is added.
        if (!name.trim()) return { name: 'Give it a name.' }
        // The name is stored without outer spaces, and the empty choice becomes null, which stands
        // for the root.
        await folders.add({
          workspace_id: workspaceId,
          name: name.trim(),
          parent_id: parentId || null,
        })
      }}
    >
      <Field label="Name" name="name">
        <Input dir="auto" maxLength={200} value={name} onValueChange={setName} />
      </Field>
      {known.length > 0 && (
        <Field label="Inside">
          <Select
            value={parentId}
            onValueChange={setParentId}
            options={[
              { value: '', label: 'Root (no folder)' },
              ...known.map(({ id, label }) => ({ value: id, label })),
            ]}
          />
        </Field>
      )}
    </FormDialog>
  )
}
