/*
 * Builds the page of choices offered to readers. The stored sections are read into a full list,
 * which `Builder` holds as a single edited value: changing, moving, adding or removing a section
 * produces a new list and passes it to `edit`. Nothing reaches the database before Save, which
 * writes the whole list into the settings row.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus, Trash } from 'lucide-react'
import { useEdits } from '#core/frame/useEdits.ts'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SortableList } from '#core/ui/SortableList.tsx'
import { useMarketing } from '../parts/useMarketing.ts'
import { type PreferenceSection, readSections } from './preferenceSections.ts'
import { saveSettings, settingsOf } from './settings.ts'

/** The page on which readers choose what they hear from you. Each email links to it. */
export default function PreferencesPageBuilder() {
  const { workspaceId } = useMarketing()
  const query = useQuery(settingsOf(workspaceId))
  return (
    <QueryView query={query} failure="The page could not be loaded.">
      {({ preference_sections }) =>
        workspaceId && (
          <Builder workspaceId={workspaceId} stored={readSections(preference_sections)} />
        )
      }
    </QueryView>
  )
}

/**
 * Sections are told apart by id throughout: when changed, removed or dragged. That is why a new
 * one gets a random UUID, and why two sections with the same heading don't get in each other's
 * way.
 */
function Builder({ workspaceId, stored }: { workspaceId: string; stored: PreferenceSection[] }) {
  const { canEdit } = useMarketing()
  // The whole list is one entry of the edits, so a change in any section marks `sections` as
  // changed.
  const { values, changed, edit, settle } = useEdits('heraldo preferences', { sections: stored })
  const { sections } = values
  // Replaces the section with the same id and keeps the order. Callers pass a complete section,
  // usually a copy with one property replaced. For the choices, empty lines have to stay in:
  // pressing Enter after “SMS” gives ['SMS', ''], which joins to the same text again. If empty
  // ones were filtered here, the new line would vanish while typing.
  const change = (section: PreferenceSection) =>
    edit({ sections: sections.map((each) => (each.id === section.id ? section : each)) })
  const save = async () => {
    // Sends the workspace's id and this one column, so the sender and the costs in the same row
    // keep their values.
    await saveSettings({ workspace_id: workspaceId, preference_sections: sections as never })
    // Runs only after the write has gone through; if that throws, the edits are left unsettled.
    await settle('heraldo_settings')
  }
  return (
    <>
      <Toolbar>
        <p className="text-muted-foreground">
          A campaign with a topic as its tag goes only to those who chose that topic.
        </p>
        {canEdit && (
          <Button
            className="ml-auto"
            disabled={!changed.length || sections === stored}
            onClick={save}
          >
            Save
          </Button>
        )}
      </Toolbar>
      <div className="min-h-0 max-w-2xl flex-1 overflow-y-auto">
        <SortableList
          items={sections}
          itemId={({ id }) => id}
          itemName={({ label }) => label}
          onReorder={(next) => edit({ sections: next })}
          className="gap-3"
        >
          {(section, handle) => (
            <Card className="flex gap-2">
              {handle}
              <div className="grid min-w-0 flex-1 gap-3">
                <Field label="Heading">
                  <Input
                    value={section.label}
                    onValueChange={(label) => change({ ...section, label })}
                  />
                </Field>
                <Field label="Below it">
                  <Input
                    value={section.description}
                    onValueChange={(description) => change({ ...section, description })}
                  />
                </Field>
                <Field label="Choices" help="One in each line.">
                  <Textarea
                    rows={4}
                    value={section.options.join('\n')}
                    onChange={({ target }) =>
                      change({ ...section, options: target.value.split('\n') })
                    }
                  />
                </Field>
              </div>
              <IconButton
                icon={Trash}
                label="Remove"
                variant="ghost"
                size="icon-sm"
                onClick={() => edit({ sections: sections.filter(({ id }) => id !== section.id) })}
              />
            </Card>
          )}
        </SortableList>
        <Button
          variant="outline"
          className="mt-3"
          onClick={() =>
            edit({
              sections: [
                ...sections,
                {
                  id: crypto.randomUUID(),
                  type: 'topics',
                  label: 'More topics',
                  description: '',
                  options: [],
                },
              ],
            })
          }
        >
          <Plus aria-hidden /> Add topics
        </Button>
      </div>
    </>
  )
}
