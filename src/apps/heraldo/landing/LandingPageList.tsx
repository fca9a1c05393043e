import { PanelsTopLeft } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Page, Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { readStored } from '../forms/forms.ts'
import { OpenCard } from '../parts/OpenCard.tsx'
import { useMarketing } from '../parts/useMarketing.ts'
import { type Landing, landingPages, landingSlug } from './landingPages.ts'
import { landingTemplates, newSection, storedSections } from './sections.ts'

/** The pages that people come to by a link or an ad. */
export default function LandingPageList() {
  const { workspaceId, canEdit } = useMarketing()
  const { open } = useFrame()
  const { query } = landingPages.useList(workspaceId)
  const [isNew, setNew] = useState(false)
  const create: Command = {
    id: 'landing.new',
    label: 'New landing page',
    icon: PanelsTopLeft,
    available: canEdit,
    run: () => setNew(true),
  }
  useCommands([create])
  return (
    <Page className="px-0 py-0">
      <Toolbar className="justify-end">
        <CommandButton command={create} variant="default" />
      </Toolbar>
      <QueryView
        query={query}
        failure="The landing pages could not be loaded."
        empty={
          <EmptyState
            icon={PanelsTopLeft}
            title="No landing pages yet"
            description="One page for one thing: a launch, an event, a sign-up. Online with a press."
            command={create}
          />
        }
      >
        {(rows) => (
          <ul className="grid grid-cols-[repeat(auto-fill,minmax(16rem,1fr))] gap-4">
            {rows.map((page) => (
              <li key={page.id}>
                <LandingPageCard
                  page={page}
                  canEdit={canEdit}
                  onOpen={() => open(`landing-page/${page.id}`)}
                />
              </li>
            ))}
          </ul>
        )}
      </QueryView>
      {isNew && workspaceId && (
        <NewLandingPage
          workspaceId={workspaceId}
          onMade={(id) => open(`landing-page/${id}`)}
          onClose={() => setNew(false)}
        />
      )}
    </Page>
  )
}

interface LandingPageCardProps {
  page: Landing
  canEdit: boolean
  onOpen: () => void
}

export function LandingPageCard({ page, canEdit, onOpen }: LandingPageCardProps) {
  const { workspace_id, slug, template, sections, contents } = page
  return (
    <OpenCard
      name={page.name}
      status={page.status}
      detail={`/${slug}`}
      picture={
        <span aria-hidden className="flex w-16 flex-col gap-1 rounded-md border p-1.5">
          {readStored(sections)
            .slice(0, 4)
            .map((type, place) => (
              <span
                // biome-ignore lint/suspicious/noArrayIndexKey: a type may stand here twice.
                key={place}
                className={`rounded-sm ${type === 'hero' ? 'h-3 bg-primary-tint' : 'h-1.5 bg-accent'}`}
              />
            ))}
        </span>
      }
      figures={[
        { label: 'Views', value: page.views.toLocaleString() },
        { label: 'Converts', value: page.conversions.toLocaleString() },
        { label: 'CVR', value: `${page.conversion_rate ?? 0}%` },
      ]}
      onOpen={onOpen}
      onDuplicate={
        canEdit
          ? () =>
              landingPages.add({
                workspace_id,
                name: `${page.name} (Copy)`,
                slug,
                template,
                sections,
                contents,
              })
          : undefined
      }
      onDelete={
        canEdit
          ? async () => {
              const question = {
                title: `Delete “${page.name}”?`,
                description: 'Links to it lead nowhere from then on.',
                confirmLabel: 'Delete',
                destructive: true,
              }
              if (await confirm(question)) await landingPages.remove(page.id)
            }
          : undefined
      }
    />
  )
}

interface NewLandingPageProps {
  workspaceId: string
  onMade: (id: string) => void
  onClose: () => void
}

function NewLandingPage({ workspaceId, onMade, onClose }: NewLandingPageProps) {
  const [name, setName] = useState('')
  const [template, setTemplate] = useState('sign_up')
  return (
    <FormDialog
      title="New landing page"
      submitLabel="Create"
      canSubmit={name.trim() !== ''}
      onSubmit={async () => {
        const sections = landingTemplates[template]?.sections.map(newSection) ?? []
        const added = await landingPages.add({
          workspace_id: workspaceId,
          name: name.trim(),
          slug: landingSlug(name),
          template,
          ...(storedSections(sections) as { sections: string; contents: never }),
        })
        onMade(added.id)
      }}
      onClose={onClose}
    >
      <Field label="Name">
        <Input value={name} onValueChange={setName} placeholder="Spring launch" />
      </Field>
      <Field label="Begin with">
        <Select
          value={template}
          onValueChange={setTemplate}
          options={Object.entries(landingTemplates).map(([value, { label }]) => ({ value, label }))}
        />
      </Field>
    </FormDialog>
  )
}
