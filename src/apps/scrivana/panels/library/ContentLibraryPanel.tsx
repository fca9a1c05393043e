import type { Editor } from '@tiptap/core'
import { useEditorState } from '@tiptap/react'
import { BookmarkPlus, LibraryBig, Trash2 } from 'lucide-react'
import { useState } from 'react'
import type { Json } from '#core/data/client.ts'
import { ownLine } from '#core/richText/ownLine.ts'
import { cn } from '#core/ui/cn.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import type { RichDocument, RichNode } from '#lib/richText/document.ts'
import { matchesSearch } from '#lib/text.ts'
import { useOpenDocument } from '../../frame/openDocument.ts'
import type { OverlayProps } from '../../frame/panels.ts'
import { SidePanel } from '../../frame/SidePanel.tsx'
import { plainText } from '../../text/words.ts'
import { type ContentCategory, contentCategories } from './contentCategories.ts'
import { libraryRecords } from './libraryRecords.ts'
import { type LibraryEntry, usualEntries } from './usualEntries.ts'

/** Passages to put at the cursor: the workspace's own, then those that most documents need. */
export default function ContentLibraryPanel({ onClose }: OverlayProps) {
  const { document, editor, canEdit, isEditable } = useOpenDocument()
  const workspaceId = document.workspace_id
  const { query } = libraryRecords.useList(workspaceId)
  const [search, setSearch] = useState('')
  const [category, setCategory] = useState<ContentCategory>()
  const [kept, setKept] = useState<RichNode[]>()
  const hasSelection = useEditorState({
    editor: editor ?? null,
    selector: ({ editor: current }) => current?.state.selection.empty === false,
  })
  const insert = ({ content }: LibraryEntry) =>
    editor
      ?.chain()
      .focus()
      .command(ownLine)
      .insertContent(content.content ?? [])
      .run()
  return (
    <SidePanel
      title="Content Library"
      onClose={onClose}
      className="w-72"
      extra={
        canEdit && (
          <IconButton
            icon={BookmarkPlus}
            size="icon-sm"
            label={hasSelection ? 'Save selection' : 'Select text to save it here'}
            disabled={!hasSelection}
            focusableWhenDisabled
            onClick={() => editor && setKept(selectedBlocks(editor))}
          />
        )
      }
    >
      <div className="flex flex-col gap-2.5 p-1">
        <SearchField
          label="Search content..."
          value={search}
          onValueChange={setSearch}
          className="w-full"
        />
        <fieldset aria-label="Category" className="grid grid-cols-4 gap-1">
          {contentCategories.map(({ key, label, icon: Icon, tint }) => (
            <button
              key={key}
              type="button"
              aria-pressed={key === category}
              onClick={() => setCategory(key === category ? undefined : key)}
              className="flex flex-col items-center gap-1 rounded-md border py-1.5 text-2xs hover:bg-accent aria-pressed:border-primary aria-pressed:bg-primary-tint"
            >
              <Icon aria-hidden className={cn('size-4', tint)} />
              {label}
            </button>
          ))}
        </fieldset>
        <QueryView query={query} failure="The library could not be loaded.">
          {(rows) => {
            const own = rows.map(
              (row): LibraryEntry => ({
                id: row.id,
                title: row.title,
                category: row.category as ContentCategory,
                content: row.content as unknown as RichDocument,
                isOwn: true,
              }),
            )
            const shown = [...own, ...usualEntries].filter(
              (entry) =>
                (!category || entry.category === category) &&
                matchesSearch(search, [entry.title, plainText(entry.content)]),
            )
            if (shown.length === 0) {
              return <EmptyHint icon={LibraryBig} title="Nothing found" hint="Try other words." />
            }
            return (
              <ul className="flex flex-col gap-1.5">
                {shown.map((entry) => (
                  <Entry
                    key={entry.id}
                    entry={entry}
                    onInsert={isEditable && editor ? () => insert(entry) : undefined}
                    onRemove={canEdit && entry.isOwn ? () => remove(entry) : undefined}
                  />
                ))}
              </ul>
            )
          }}
        </QueryView>
      </div>
      {kept && (
        <KeepDialog workspaceId={workspaceId} content={kept} onClose={() => setKept(undefined)} />
      )}
    </SidePanel>
  )
}

/** What is selected, in whole blocks where it reaches over several. */
const selectedBlocks = ({ state }: Editor) =>
  (state.selection.content().content.toJSON() ?? []) as RichNode[]

async function remove({ id, title }: LibraryEntry) {
  const agreed = await confirm({
    title: `Remove “${title}” from the library?`,
    description: 'Documents that contain it keep it.',
    confirmLabel: 'Remove',
    destructive: true,
  })
  // A failure was told.
  if (agreed) await libraryRecords.remove(id).catch(() => {})
}

interface EntryProps {
  entry: LibraryEntry
  onInsert?: () => void
  onRemove?: () => void
}

function Entry({ entry: { title, category, content }, onInsert, onRemove }: EntryProps) {
  const { icon: Icon, tint } = contentCategories.find(({ key }) => key === category)!
  return (
    <li className="group/entry relative">
      <button
        type="button"
        disabled={!onInsert}
        onClick={onInsert}
        title={onInsert && 'Insert at the cursor'}
        className="w-full rounded-lg border bg-card p-2.5 text-left enabled:hover:border-input enabled:hover:bg-muted"
      >
        <span className="flex items-center gap-1.5 pr-5 font-medium">
          <Icon aria-hidden className={cn('size-3.5 shrink-0', tint)} />
          <span className="truncate">{title}</span>
        </span>
        <span className="mt-1 line-clamp-3 text-muted-foreground text-xs">
          {plainText(content)}
        </span>
      </button>
      {onRemove && (
        <IconButton
          icon={Trash2}
          size="icon-sm"
          label={`Remove ${title}`}
          onClick={onRemove}
          className="absolute top-1 right-1 not-group-hover/entry:out-of-sight"
        />
      )}
    </li>
  )
}

interface KeepDialogProps {
  workspaceId: string
  content: RichNode[]
  onClose: () => void
}

function KeepDialog({ workspaceId, content, onClose }: KeepDialogProps) {
  const document = { type: 'doc', content }
  const [title, setTitle] = useState(() => plainText(document).split('\n')[0]!.slice(0, 60))
  const [category, setCategory] = useState<ContentCategory>('general')
  return (
    <FormDialog
      title="Save to Library"
      size="sm"
      submitLabel="Save"
      onClose={onClose}
      onSubmit={async () => {
        if (!title.trim()) return { title: 'Enter a name.' }
        await libraryRecords.add({
          workspace_id: workspaceId,
          title: title.trim(),
          category,
          content: document as unknown as Json,
        })
        return undefined
      }}
    >
      <Field label="Name" name="title">
        <Input value={title} onValueChange={setTitle} />
      </Field>
      <Field label="Category">
        <Select
          className="w-full"
          value={category}
          onValueChange={setCategory}
          options={contentCategories.map(({ key, label }) => ({ value: key, label }))}
        />
      </Field>
    </FormDialog>
  )
}
