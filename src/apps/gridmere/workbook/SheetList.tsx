import { Ellipsis, Grid3x3, PencilLine, Plus, SearchX, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Link } from 'react-router'
import { useFrame } from '#core/frame/useFrame.ts'
import { IconDisplay } from '#core/icons/IconDisplay.tsx'
import { IconPicker } from '#core/icons/IconPicker.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { ConfirmDeleteDialog } from '#core/ui/ConfirmDeleteDialog.tsx'
import { writeDate } from '#core/ui/dayText.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { matchesSearch } from '#lib/text.ts'
import { bySection, useWorkbooks } from './useWorkbooks.ts'
import { addWorkbook, type Workbook, workbooks } from './workbooks.ts'

/** Every workbook of the workspace, under its groups. */
export function SheetList() {
  const { query, workspaceId, canEdit } = useWorkbooks()
  const { open } = useFrame()
  const [search, setSearch] = useState('')
  const [edited, setEdited] = useState<Partial<Workbook>>()
  const [deleted, setDeleted] = useState<Workbook>()

  const save = async () => {
    const { id, name = '', icon = '', sidebar_section = '' } = edited!
    const nameBefore = query.data?.find((book) => book.id === id)?.name
    const values = {
      is_sample: Boolean(edited!.is_sample) && name.trim() === nameBefore,
      name: name.trim(),
      icon: icon || null,
      sidebar_section: sidebar_section || null,
    }
    if (id) return void (await workbooks.update({ id, ...values }))
    const added = await addWorkbook(workspaceId!, values.name)
    open(added)
  }

  return (
    <>
      <Toolbar>
        <SearchField label="Search workbooks" value={search} onValueChange={setSearch} />
        {canEdit && (
          <Button className="ml-auto" onClick={() => setEdited({ name: 'Untitled workbook' })}>
            <Plus aria-hidden /> New workbook
          </Button>
        )}
      </Toolbar>
      <QueryView
        query={query}
        failure="The workbooks could not be loaded."
        empty={
          <EmptyState
            isSecondOffer
            icon={Grid3x3}
            title="No workbooks yet"
            description="Keep lists, budgets and plans in tables that everyone here can work on."
            {...(canEdit && {
              actionLabel: 'New workbook',
              onAction: () => setEdited({ name: 'Untitled workbook' }),
            })}
          />
        }
      >
        {(rows) => {
          const found = rows.filter(({ name }) => matchesSearch(search, [name]))
          if (found.length === 0) return <EmptyState icon={SearchX} title="No workbooks found" />
          return bySection(found).map(([section, books]) => (
            <section key={section}>
              <h2 className="pb-2 font-medium text-muted-foreground text-xs">{section}</h2>
              <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,15rem),1fr))] gap-3">
                {books.map((book) => (
                  <li key={book.id} className="group relative">
                    <Link
                      to={`/gridmere/${book.id}`}
                      className="flex items-center gap-3 rounded-lg border bg-card p-3 transition-colors hover:border-input"
                    >
                      <span
                        aria-hidden
                        className="grid size-9 shrink-0 place-items-center rounded-md bg-muted"
                      >
                        <IconDisplay icon={book.icon || '📗'} className="size-5" />
                      </span>
                      <span className="min-w-0 pr-7">
                        <span className="block truncate font-medium">{book.name}</span>
                        <span className="mt-0.5 flex items-center gap-2 text-muted-foreground text-xs">
                          {writeDate(book.updated_at)}
                          {book.is_sample && <Badge tone="outline">Sample</Badge>}
                        </span>
                      </span>
                    </Link>
                    {canEdit && (
                      <DropdownMenu
                        align="end"
                        trigger={
                          <IconButton
                            icon={Ellipsis}
                            label={`More for ${book.name}`}
                            size="icon-sm"
                            className="absolute top-2 right-2 not-group-hover:out-of-sight"
                          />
                        }
                      >
                        <MenuItem icon={PencilLine} onClick={() => setEdited(book)}>
                          Edit name and group
                        </MenuItem>
                        <MenuItem icon={Trash2} destructive onClick={() => setDeleted(book)}>
                          Delete workbook
                        </MenuItem>
                      </DropdownMenu>
                    )}
                  </li>
                ))}
              </ul>
            </section>
          ))
        }}
      </QueryView>
      {edited && (
        <FormDialog
          title={edited.id ? 'Edit workbook' : 'New workbook'}
          submitLabel={edited.id ? 'Save' : 'Create workbook'}
          size="sm"
          canSubmit={Boolean(edited.name?.trim())}
          onSubmit={save}
          onClose={() => setEdited(undefined)}
        >
          <Field label="Name">
            <Input
              value={edited.name ?? ''}
              onFocus={({ currentTarget }) => currentTarget.select()}
              onValueChange={(name) => setEdited({ ...edited, name })}
            />
          </Field>
          {edited.id && (
            <>
              <Field label="Group" optional help="Workbooks of one group stand together.">
                <Input
                  value={edited.sidebar_section ?? ''}
                  onValueChange={(sidebar_section) => setEdited({ ...edited, sidebar_section })}
                />
              </Field>
              <Field label="Icon" optional>
                <IconPicker
                  icon={edited.icon || null}
                  onChange={(icon) => setEdited({ ...edited, icon: icon ?? '' })}
                  trigger={
                    <Button variant="outline" className="w-fit">
                      <IconDisplay icon={edited.icon || '📗'} /> Choose
                    </Button>
                  }
                />
              </Field>
            </>
          )}
        </FormDialog>
      )}
      <ConfirmDeleteDialog
        pending={
          deleted && {
            title: `Delete “${deleted.name}”?`,
            description: 'All its tables and dashboards go with it. This can’t be undone.',
            confirmLabel: 'Delete workbook',
            onConfirm: () => workbooks.remove(deleted.id),
          }
        }
        onDismiss={() => setDeleted(undefined)}
      />
    </>
  )
}
