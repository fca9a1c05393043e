/*
 * Shows a workspace's sign-up forms as cards, ranks those that had visitors, and makes new ones.
 * FormList reads the records once and uses them for both the cards and the ranking. Opening a card
 * or a row, or making a form, leads to the same form/ path with the form's id. Adding, copying and
 * deleting go through the shared forms records, so the components here keep no copy of the list.
 */
import { ClipboardPen } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Card } from '#core/ui/Card.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { counted, writeFigure } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { Select } from '#core/ui/Select.tsx'
import { capitalize } from '#lib/text.ts'
import { OpenCard } from '../parts/OpenCard.tsx'
import { OpenList } from '../parts/OpenList.tsx'
import { useMarketing } from '../parts/useMarketing.ts'
import { audiences } from '../records/audiences.ts'
import { FormRateBar } from './FormRateBar.tsx'
import { formKind, formKindOptions, forms, readStored, type SignUp, storedFields } from './forms.ts'

/** The forms by which people join, with what each brought. */
export default function FormList() {
  const { workspaceId } = useMarketing()
  const { open } = useFrame()
  const { query } = forms.useList(workspaceId)
  // Copies before sorting, since the queried list is shared with the cards. Forms without views
  // are left out because they have no rate to compare, and a missing rate counts as 0. Equal rates
  // keep the order of the list, newest first. Until the data arrives this is empty.
  const ranked = [...(query.data ?? [])]
    .filter(({ views }) => views > 0)
    .sort((a, b) => (b.conversion_rate ?? 0) - (a.conversion_rate ?? 0))
  // A ranking of one says nothing, so it appears from two forms on.
  return (
    <OpenList
      query={query}
      noun="form"
      icon={ClipboardPen}
      hint="A form on your website, or a page of its own, lets people join an audience."
      card={(form) => <FormCard form={form} onOpen={() => open(`form/${form.id}`)} />}
      dialog={(id, close) => (
        <NewForm workspaceId={id} onMade={(made) => open(`form/${made}`)} onClose={close} />
      )}
    >
      {ranked.length > 1 && (
        <Section title="What works best">
          <Card className="divide-y p-0">
            {ranked.map((form, place) => (
              <FormLeaderboardRow
                key={form.id}
                form={form}
                place={place}
                onOpen={() => open(`form/${form.id}`)}
              />
            ))}
          </Card>
        </Section>
      )}
    </OpenList>
  )
}

interface FormCardProps {
  form: SignUp
  onOpen: () => void
}

/**
 * Copying passes on the stored fields and texts untouched, without reading them first. Status,
 * views and submissions are not handed over, so the copy doesn't inherit the figures or the online
 * state of its model.
 */
export function FormCard({ form, onOpen }: FormCardProps) {
  // Renamed with a capital, because JSX takes a lower-case tag for an HTML element.
  const { label, icon: Icon } = formKind(form.type)
  const { workspace_id, type, fields, audience_id, texts } = form
  return (
    <OpenCard
      name={form.name}
      status={form.status}
      detail={`${label} · ${counted(readStored(fields).length, 'field')}`}
      picture={
        <span className="grid size-9 place-items-center rounded-md bg-primary-tint text-primary">
          <Icon aria-hidden className="size-4" />
        </span>
      }
      figures={[
        { label: 'Views', value: writeFigure(form.views) },
        { label: 'Leads', value: writeFigure(form.submissions) },
        { label: 'CVR', value: `${form.conversion_rate ?? 0}%` },
      ]}
      onOpen={onOpen}
      onDuplicate={() =>
        forms.add({
          workspace_id,
          name: `${form.name} (Copy)`,
          type,
          fields,
          audience_id,
          texts,
        })
      }
      onDelete={() => forms.remove(form.id)}
      loss="Where it stands on a website, nobody can sign up any more."
    />
  )
}

/**
 * Places 0 to 2 have a medal; from there on the number is shown, so place 3 reads 4.
 */
const medals = ['🥇', '🥈', '🥉']

interface FormLeaderboardRowProps {
  form: SignUp
  /** Counted from 0. */
  place: number
  onOpen: () => void
}

/**
 * Names the stored kind itself and not its label, so a form of kind page reads "Page" here and
 * "Page of its own" on its card. A kind that formKind doesn't know keeps its own name but gets the
 * icon of embedded.
 */
export function FormLeaderboardRow({ form, place, onOpen }: FormLeaderboardRowProps) {
  const { icon: Icon } = formKind(form.type)
  return (
    <button
      type="button"
      onClick={onOpen}
      className="flex w-full items-center gap-3 px-4 py-2 text-left hover:bg-accent"
    >
      <span className="w-6 text-center">{medals[place] ?? place + 1}</span>
      <Icon aria-hidden className="size-4 text-muted-foreground" />
      <span className="min-w-0 flex-1">
        <span className="block truncate font-medium">{form.name}</span>
        <span className="text-muted-foreground text-xs">
          {capitalize(form.type.replaceAll('_', ' '))} ·{' '}
          {counted(readStored(form.fields).length, 'field')}
        </span>
      </span>
      <span className="text-muted-foreground tabular-nums">
        {counted(form.views, 'view')} · {counted(form.submissions, 'lead')}
      </span>
      <FormRateBar rate={form.conversion_rate ?? 0} />
    </button>
  )
}

interface NewFormProps {
  workspaceId: string
  /**
   * Gets the id of the stored form, after it was added.
   */
  onMade: (id: string) => void
  onClose: () => void
}

/**
 * Asks only for what a form can't start without: a name that isn't blank. The audience may stay
 * open, and the editor then asks for it before the form goes online.
 */
function NewForm({ workspaceId, onMade, onClose }: NewFormProps) {
  const lists = audiences.useList(workspaceId).rows
  const [name, setName] = useState('')
  const [type, setType] = useState('embedded')
  const [chosen, setChosen] = useState('')
  // Worked out on each render and not kept in state, so a single audience is preselected even if
  // the lists load after the dialog opened. With none or several it is empty until somebody
  // chooses.
  const audience = chosen || (lists.length === 1 ? lists[0]!.id : '')
  return (
    <FormDialog
      title="New form"
      submitLabel="Create"
      canSubmit={name.trim() !== ''}
      onSubmit={async () => {
        // Without arguments storedFields gives a form that asks for the email alone. An empty
        // audience has to become null, as an empty string is no id. If adding fails, onMade isn't
        // reached and no form is opened.
        const added = await forms.add({
          workspace_id: workspaceId,
          name: name.trim(),
          type,
          fields: storedFields(),
          audience_id: audience || null,
        })
        onMade(added.id)
      }}
      onClose={onClose}
    >
      <Field label="Name" className="col-span-2">
        <Input value={name} onValueChange={setName} placeholder="Footer of the website" />
      </Field>
      <Field label="Kind">
        <Select value={type} options={formKindOptions} onValueChange={setType} />
      </Field>
      <Field label="Who signs up joins">
        <Select
          value={audience || null}
          placeholder={lists.length ? 'Choose an audience' : 'Make an audience first'}
          options={lists.map(({ id, name: label }) => ({ value: id, label }))}
          onValueChange={setChosen}
        />
      </Field>
    </FormDialog>
  )
}
