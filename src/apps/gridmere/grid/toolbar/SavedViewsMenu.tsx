import { Check, ChevronDown, Ellipsis, Save, Star, Table2, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { DropdownMenu, MenuItem, MenuSeparator, Submenu } from '#core/ui/Menu.tsx'
import { sheetParts } from '../../workbook/sheetParts.ts'
import { useSheet } from '../../workbook/useSheet.ts'

/** The tab's saved views: one press applies a view's filters, sort and type. */
export function SavedViewsMenu() {
  const { view, views, canEdit } = useSheet()
  const [name, setName] = useState<string>()
  const active = views.views.find(({ id }) => id === view.activeViewId)
  const iconOf = (type: string | undefined) =>
    sheetParts.views.find((each) => each.type === type)?.icon ?? Table2
  const { sort, filters, viewType, kanban, calendar, gallery, timeline } = {
    ...view.currentViewConfig,
    viewType: view.activeViewType,
  }
  const config = { sort, filters, viewType, kanban, calendar, gallery, timeline }
  return (
    <>
      <DropdownMenu
        trigger={
          <Button variant="ghost" size="sm" aria-label="Saved views">
            <span className="max-w-32 truncate">{active?.name ?? 'All rows'}</span>
            <ChevronDown aria-hidden />
          </Button>
        }
      >
        <MenuItem icon={active ? Table2 : Check} onClick={() => view.handleSelectView(null)}>
          All rows
        </MenuItem>
        {views.views.map((each) => (
          <MenuItem
            key={each.id}
            icon={each === active ? Check : iconOf(each.config.viewType)}
            onClick={() => view.handleSelectView(each)}
          >
            {each.name}
            {each.is_default && ' ★'}
          </MenuItem>
        ))}
        {canEdit && (
          <>
            <MenuSeparator />
            <MenuItem
              icon={Save}
              onClick={() => setName(active ? `${active.name} copy` : 'New view')}
            >
              Save as a new view
            </MenuItem>
            {active && (
              <Submenu icon={Ellipsis} label={`“${active.name}”`}>
                <MenuItem icon={Save} onClick={() => void views.updateView(active.id, { config })}>
                  Save changes to it
                </MenuItem>
                <MenuItem
                  icon={Star}
                  disabled={active.is_default}
                  onClick={() => void views.setDefaultView(active.id)}
                >
                  Open the tab with it
                </MenuItem>
                <MenuItem
                  icon={Trash2}
                  destructive
                  onClick={() => {
                    view.handleSelectView(null)
                    void views.deleteView(active.id)
                  }}
                >
                  Delete it
                </MenuItem>
              </Submenu>
            )}
          </>
        )}
      </DropdownMenu>
      {name !== undefined && (
        <FormDialog
          title="Save view"
          description="Keeps the filters, the sort and the kind of view as they are now."
          submitLabel="Save"
          size="sm"
          canSubmit={name.trim() !== ''}
          onSubmit={async () => {
            const saved = await views.createView(name.trim(), config)
            view.handleSelectView({ ...saved, config })
          }}
          onClose={() => setName(undefined)}
        >
          <Field label="Name">
            <Input value={name} onValueChange={setName} />
          </Field>
        </FormDialog>
      )}
    </>
  )
}
