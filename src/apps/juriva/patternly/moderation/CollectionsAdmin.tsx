/*
 * Lets a curator make, order, edit and delete template collections. The list on the left holds
 * just the id of the chosen row, and the editor beside it gets the matching row from the latest
 * query data. All writes go through one helper, which turns a Supabase error into a thrown one and
 * names both collection tables as changed. Order is kept as numbers in display_order, counted from
 * 0 and rewritten for the whole list after a drag. Creating takes place in a dialog that derives
 * the slug from the title until somebody types one.
 */
import { useQuery } from '@tanstack/react-query'
import { FolderOpen, Plus, Star, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { write } from '#core/data/write.ts'
import { Button } from '#core/ui/Button.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { cn } from '#core/ui/cn.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SortableList } from '#core/ui/SortableList.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { fileNamePart } from '#lib/text.ts'
import { usePatternly } from '../parts/usePatternly.ts'
import {
  allCollections,
  collectionItems,
  marketplace,
  type TemplateCollection,
} from '../records/market.ts'

/**
 * Takes a function and not a started request, because a Supabase query is sent when it is awaited,
 * and that should happen inside write. PromiseLike is enough as a type, so both the query builders
 * and the promise from putInOrder fit. Without a success text, as for sorting or switching,
 * undefined is passed on.
 */
const store = (run: () => PromiseLike<{ error: unknown }>, success?: string) =>
  write({
    run: async () => {
      // Supabase reports a refused query in the error field of its answer and does not reject by
      // default.
      const { error } = await run()
      // Without this throw, write would take a refused query for a finished one and could announce
      // success.
      if (error) throw error
    },
    changes: ['patternly_collections', 'patternly_collection_items'],
    success,
  })

/**
 * A function, so that each write starts from a fresh query builder and no filter of an earlier one
 * clings to it.
 */
const shelves = () => supabase.from('patternly_collections')
const items = () => supabase.from('patternly_collection_items')

/**
 * Numbers the shelves by their place in the list: dragged into the order C, A, B, they get C 0, A
 * 1 and B 2. Each row is a separate update, sent side by side, so one that is refused does not
 * hold back the others. The result has the same { error } shape as a single Supabase answer, which
 * is what store expects.
 */
async function putInOrder(ordered: readonly TemplateCollection[]) {
  const answers = await Promise.all(
    ordered.map(({ id }, display_order) => shelves().update({ display_order }).eq('id', id)),
  )
  // The first error in list order stands for them all, and null means that each update went
  // through. An empty list gives null too.
  return { error: answers.find(({ error }) => error)?.error ?? null }
}

/** Shelves of templates that belong together. */
export function CollectionsAdmin() {
  const query = useQuery(allCollections)
  // The id and not the row: after a refetch the editor then gets the new data, and an id that was
  // deleted simply finds nothing.
  const [chosen, setChosen] = useState<string>()
  const [isAdding, setAdding] = useState(false)
  // Undefined while the list loads, before a choice and after the chosen collection has gone; the
  // hint takes the editor's place then. The editor is keyed by this row's id, so that choosing
  // another one mounts it anew. Without the key, the title typed for one collection would stay in
  // the fields and be saved into the next.
  const shown = query.data?.find(({ id }) => id === chosen)
  return (
    <div className="grid grid-cols-[minmax(0,1fr)_minmax(0,2fr)] items-start gap-6 max-lg:grid-cols-1">
      <div className="flex flex-col gap-2">
        <div className="flex items-center justify-between">
          <h3 className="font-medium">Collections</h3>
          <Button size="sm" variant="ghost" onClick={() => setAdding(true)}>
            <Plus aria-hidden /> New
          </Button>
        </div>
        <QueryView
          query={query}
          failure="The collections could not be loaded."
          empty={<p className="text-muted-foreground">No collections yet.</p>}
        >
          {(rows) => (
            <SortableList
              items={rows}
              itemId={({ id }) => id}
              itemName={({ title }) => title}
              className="flex flex-col gap-1"
              onReorder={(ordered) => void store(() => putInOrder(ordered))}
            >
              {(row, handle) => (
                <div className="flex items-center">
                  {handle}
                  <button
                    type="button"
                    aria-pressed={row.id === chosen}
                    onClick={() => setChosen(row.id)}
                    className={cn(
                      'flex min-w-0 flex-1 items-center gap-2 rounded-md px-2.5 py-1.5 text-left hover:bg-accent',
                      row.id === chosen && 'bg-accent',
                    )}
                  >
                    <FolderOpen aria-hidden className="size-4 shrink-0 text-muted-foreground" />
                    <span className="min-w-0 flex-1 truncate">{row.title}</span>
                    {row.is_featured && (
                      <Star aria-label="Featured" className="size-3.5 fill-current text-warning" />
                    )}
                  </button>
                </div>
              )}
            </SortableList>
          )}
        </QueryView>
      </div>
      {shown ? (
        <CollectionEditor key={shown.id} collection={shown} onGone={() => setChosen(undefined)} />
      ) : (
        <EmptyHint
          icon={FolderOpen}
          title="Select a collection to edit"
          hint="Featured ones stand on the Discover page."
        />
      )}
      {isAdding && <NewCollectionDialog onClose={() => setAdding(false)} />}
    </div>
  )
}

/**
 * Asks for the title, slug and description of a new shelf. The checks run on submit and answer
 * with an object keyed by slug, the name of that field, even when it is the title that is missing.
 */
function NewCollectionDialog({ onClose }: { onClose: () => void }) {
  const [title, setTitle] = useState('')
  // Undefined until the slug field is edited. From then on the title no longer changes the slug,
  // not even when the field is emptied, since an empty string is not undefined.
  const [own, setOwn] = useState<string>()
  // Keeps the runs of small letters, digits and hyphens and joins them, so “a_b.c” from
  // fileNamePart would become “abc”. A text without such a run makes match return null, hence the
  // empty array, and the slug is then empty. The derived slug ends after 100 characters.
  const slug = own ?? (fileNamePart(title).match(/[a-z0-9-]+/g) ?? []).join('').slice(0, 100)
  const [description, setDescription] = useState('')
  return (
    <FormDialog
      title="New collection"
      submitLabel="Create"
      size="sm"
      onClose={onClose}
      onSubmit={async () => {
        // Spaces alone count as empty, because the trimmed values are the ones that get stored.
        if (!slug.trim() || !title.trim()) return { slug: 'Slug and title are required' }
        // A derived slug already fits this pattern; the test is for one typed by hand, such as
        // “Best of”, which fails for its capital and its space.
        if (!/^[a-z0-9-]+$/.test(slug.trim())) {
          return { slug: 'Small letters, digits and hyphens only.' }
        }
        // No display_order is sent, so the new row's place is left to the database. An empty
        // description becomes null.
        const row = {
          slug: slug.trim(),
          title: title.trim(),
          description: description.trim() || null,
        }
        await store(() => shelves().insert(row), 'Collection created')
      }}
    >
      <Field label="Title">
        <Input value={title} placeholder="Best of 2026" onValueChange={setTitle} />
      </Field>
      <Field label="Slug" name="slug">
        <Input value={slug} placeholder="best-of-2026" onValueChange={setOwn} />
      </Field>
      <Field label="Description" optional>
        <Textarea
          rows={2}
          value={description}
          onChange={({ target }) => setDescription(target.value)}
        />
      </Field>
    </FormDialog>
  )
}

interface CollectionEditorProps {
  collection: TemplateCollection
  /**
   * Called after the deletion, so that the parent can drop its choice.
   */
  onGone: () => void
}

/**
 * Edits one shelf and its templates. Title and description wait for the Save button, while the
 * switch, the adding, removing and sorting of templates are written at once. Sorting sends all
 * rows in one upsert, each with its index as display_order, which needs the collection and
 * template ids to tell the rows apart.
 */
function CollectionEditor({ collection, onGone }: CollectionEditorProps) {
  const { workspaceId } = usePatternly()
  const { id } = collection
  // Template ids in shelf order. The Combobox leaves out those that are already here.
  const { data: ids = [] } = useQuery(collectionItems(id))
  const { data: offered = [] } = useQuery(marketplace(workspaceId, { limit: 200 }))
  // Read from the collection on mount alone, so a refetch, for instance after the switch was
  // flipped, does not overwrite what is being typed.
  const [title, setTitle] = useState(collection.title)
  // The field needs a string, so null becomes an empty one; saving turns it back into null.
  const [description, setDescription] = useState(collection.description ?? '')
  // The shelf holds bare ids, and their titles come from the loaded listings. An id that is not
  // among them, as while they load, gets the general wording.
  const titleOf = (templateId: string) =>
    offered.find(({ template_id }) => template_id === templateId)?.title ?? 'A template'
  return (
    <div className="flex flex-col gap-4">
      <Form
        className="flex flex-col gap-3"
        onSubmit={() =>
          store(
            () =>
              shelves()
                .update({ title: title.trim(), description: description.trim() || null })
                .eq('id', id),
            'Collection saved',
          )
        }
      >
        <Field label="Title">
          <Input value={title} onValueChange={setTitle} />
        </Field>
        <Field label="Description" optional>
          <Textarea
            rows={2}
            value={description}
            onChange={({ target }) => setDescription(target.value)}
          />
        </Field>
        <div className="flex items-center gap-3">
          <Button type="submit" size="sm" disabled={!title.trim()}>
            Save
          </Button>
          <Switch
            label="On the Discover page"
            checked={collection.is_featured}
            onCheckedChange={(is_featured) =>
              void store(() => shelves().update({ is_featured }).eq('id', id))
            }
          />
          <IconButton
            icon={Trash2}
            label="Delete collection"
            className="ml-auto"
            onClick={async () => {
              const isSure = await confirm({
                title: `Delete “${collection.title}”?`,
                description: 'Its templates stay in the marketplace.',
                confirmLabel: 'Delete',
                destructive: true,
              })
              if (!isSure) return
              // Awaited, so that the choice is cleared after the deletion and not before; if store
              // rejects, the editor stays open.
              await store(() => shelves().delete().eq('id', id), 'Collection deleted')
              onGone()
            }}
          />
        </div>
      </Form>
      <Combobox
        aria-label="Add a template"
        placeholder="Add a template…"
        value={null}
        options={offered
          .filter(({ template_id }) => !ids.includes(template_id))
          .map(({ template_id, title: text, publisher }) => ({
            value: template_id,
            text,
            detail: publisher,
          }))}
        onValueChange={(template_id) =>
          void store(() =>
            items().insert({ collection_id: id, template_id, display_order: ids.length }),
          )
        }
      />
      <SortableList
        items={ids}
        itemId={(each) => each}
        itemName={titleOf}
        className="divide-y rounded-lg border empty:hidden"
        onReorder={(ordered) =>
          void store(() =>
            items().upsert(
              ordered.map((template_id, display_order) => ({
                collection_id: id,
                template_id,
                display_order,
              })),
            ),
          )
        }
      >
        {(templateId, handle) => (
          <div className="flex items-center gap-2 px-2 py-1.5">
            {handle}
            <span dir="auto" className="min-w-0 flex-1 truncate">
              {titleOf(templateId)}
            </span>
            <IconButton
              icon={Trash2}
              size="icon-sm"
              label={`Remove ${titleOf(templateId)}`}
              onClick={() =>
                void store(() =>
                  items().delete().match({ collection_id: id, template_id: templateId }),
                )
              }
            />
          </div>
        )}
      </SortableList>
    </div>
  )
}
