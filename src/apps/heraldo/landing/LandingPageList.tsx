/*
 * Lists the landing pages of a workspace as cards and creates new ones. A card can open, copy or
 * delete its page; the dialog turns a template into stored sections, adds the page and hands its
 * id back, upon which the editor opens.
 */
import { PanelsTopLeft } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Select } from '#core/ui/Select.tsx'
import { optionsOf } from '#lib/optionsOf.ts'
import { readStored } from '../forms/forms.ts'
import { OpenCard } from '../parts/OpenCard.tsx'
import { OpenList } from '../parts/OpenList.tsx'
import { useMarketing } from '../parts/useMarketing.ts'
import { type Landing, landingPages, landingSlug } from './landingPages.ts'
import { landingTemplates, newSection, storedSections } from './sections.ts'

/** The pages that people come to by a link or an ad. */
export default function LandingPageList() {
  // This id feeds the list, while the dialog is given its own by OpenList.
  const { workspaceId } = useMarketing()
  const { open } = useFrame()
  return (
    <OpenList
      query={landingPages.useList(workspaceId).query}
      noun="landing page"
      icon={PanelsTopLeft}
      hint="One page for one thing: a launch, an event, a sign-up. Online with a press."
      card={(page) => (
        <LandingPageCard page={page} onOpen={() => open(`landing-page/${page.id}`)} />
      )}
      dialog={(id, close) => (
        <NewLandingPage
          workspaceId={id}
          onMade={(made) => open(`landing-page/${made}`)}
          onClose={close}
        />
      )}
    />
  )
}

interface LandingPageCardProps {
  page: Landing
  onOpen: () => void
}

/**
 * Shows a page with its figures and a tiny sketch of its first four sections, the hero drawn
 * taller than the rest. A missing conversion rate reads as 0%.
 */
export function LandingPageCard({ page, onOpen }: LandingPageCardProps) {
  // These go into a copy unchanged, sections and contents together because they belong to each
  // other by place. The copy isn't handed the code, status or figures of the page; only its name
  // differs, as “Spring launch (Copy)”.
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
        { label: 'Views', value: writeFigure(page.views) },
        { label: 'Converts', value: writeFigure(page.conversions) },
        { label: 'CVR', value: `${page.conversion_rate ?? 0}%` },
      ]}
      onOpen={onOpen}
      onDuplicate={() =>
        landingPages.add({
          workspace_id,
          name: `${page.name} (Copy)`,
          slug,
          template,
          sections,
          contents,
        })
      }
      onDelete={() => landingPages.remove(page.id)}
      loss="Links to it lead nowhere from then on."
    />
  )
}

interface NewLandingPageProps {
  workspaceId: string
  /**
   * Called with the new page's id once it has been added.
   */
  onMade: (id: string) => void
  onClose: () => void
}

function NewLandingPage({ workspaceId, onMade, onClose }: NewLandingPageProps) {
  const [name, setName] = useState('')
  // Has to be a key of landingTemplates, as it is looked up there and stored with the page.
  const [template, setTemplate] = useState('sign_up')
  return (
    <FormDialog
      title="New landing page"
      submitLabel="Create"
      canSubmit={name.trim() !== ''}
      onSubmit={async () => {
        // With “sign_up” this makes three sections: hero, features and form, each with its sample
        // content and an id of its own. An unknown template gives an empty page. Since map also
        // passes the place, newSection must not gain a second parameter without a change here.
        const sections = landingTemplates[template]?.sections.map(newSection) ?? []
        // The name is trimmed for the record, and canSubmit has already ruled out one made of
        // spaces. If nothing of it survives as a slug, the address ends in “page”.
        const added = await landingPages.add({
          workspace_id: workspaceId,
          name: name.trim(),
          slug: landingSlug(name),
          template,
          ...(storedSections(sections) as { sections: string; contents: never }),
        })
        // Needs the id of the added record, so it waits for it; if adding throws, no page is
        // opened.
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
          options={optionsOf(landingTemplates)}
        />
      </Field>
    </FormDialog>
  )
}
