/*
 * Lets a workspace's theme be picked from its library or made anew. The Select reads the applied
 * theme from the themesOf query and passes each choice to applyTheme, with null standing for no
 * theme. The dialog takes the skin from useSkin, saves it as a theme of the workspace and applies
 * it at once. It is mounted inside its own SkinProvider, and only while it is open.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { SkinProvider, useSkin } from '#core/theme/SkinProvider.tsx'
import { applyTheme, themesOf } from '#core/theme/themeLibrary.ts'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Section } from '#core/ui/Page.tsx'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'

/**
 * Select value for having no applied theme. It exists only within this control and is turned into
 * null before applyTheme is called, so it must never equal a real theme id.
 */
const usual = 'usual'

/** The look of the workspace that the organization is in, for its admins to choose. */
export function OrgTheme({ workspaceId }: { workspaceId: string }) {
  // Until the query has data the list is empty, so the Select offers just the usual entry and
  // shows it as chosen.
  const { data: all = [] } = useQuery(themesOf(workspaceId))
  const [isCreating, setCreating] = useState(false)
  // Themes that carry another workspace id, or none, are left out of both the options and the
  // search for the applied one.
  const themes = all.filter((theme) => theme.workspaceId === workspaceId)
  return (
    <Section title="Theme">
      <Card className="flex flex-wrap items-center gap-4">
        <p className="min-w-60 flex-1 text-muted-foreground">
          How the suite looks for everyone in this workspace who has chosen no look of their own.
        </p>
        <Select
          aria-label="Theme"
          className="w-48"
          value={themes.find(({ isApplied }) => isApplied)?.id ?? usual}
          onValueChange={(id) => void applyTheme(workspaceId, id === usual ? null : id)}
          options={[
            { value: usual, label: 'The suite’s own' },
            ...themes.map(({ id, name }) => ({ value: id, label: name })),
          ]}
        />
        <Button variant="outline" onClick={() => setCreating(true)}>
          <Plus aria-hidden /> New theme
        </Button>
      </Card>
      {isCreating && (
        <SkinProvider>
          <CreateThemeDialog workspaceId={workspaceId} onClose={() => setCreating(false)} />
        </SkinProvider>
      )}
    </Section>
  )
}

/**
 * Needs a SkinProvider above it for useSkin. Since the parent unmounts it on close, both fields
 * start empty at each opening.
 */
function CreateThemeDialog({ workspaceId, onClose }: { workspaceId: string; onClose: () => void }) {
  const { skin, saveToLibrary } = useSkin()
  const [name, setName] = useState('')
  const [description, setDescription] = useState('')
  // Saving comes first because applying needs the id that the save returns. A blank name is
  // answered with a field message before anything is sent, while a failure of either call is
  // thrown.
  const createOrgTheme = async () => {
    if (!name.trim()) return { name: 'Please enter a theme name' }
    try {
      const theme = await saveToLibrary({ name, description, skin, workspaceId })
      await applyTheme(workspaceId, theme?.id ?? null)
    } catch (error) {
      // The original error goes to the console only; the form receives the general message thrown
      // below. The throw also keeps the success toast from showing.
      console.error('Error creating org theme:', error)
      throw new Error('Failed to create organization theme')
    }
    toast.success(`Created "${name.trim()}" as organization theme`)
  }
  return (
    <FormDialog
      isAdaptive
      title="New theme"
      description="It begins with your own look as it is now."
      size="sm"
      submitLabel="Create theme"
      onSubmit={createOrgTheme}
      onClose={onClose}
    >
      <Field label="Name" name="name">
        <Input name="name" maxLength={100} value={name} onValueChange={setName} />
      </Field>
      <Field label="Description" name="description" optional>
        <Input
          name="description"
          maxLength={200}
          value={description}
          onValueChange={setDescription}
        />
      </Field>
    </FormDialog>
  )
}
