/*
 * Edits one sign-up form, with a live preview beside the inputs and, once it is online, its
 * address and the code to embed it. FormPage finds the record and hands it to FormEditor, which
 * keeps unsaved values through useEdits. Inputs change those values, the preview is drawn from
 * them, and save merges them into the stored record. Fields are held as JSON text and texts as a
 * loose object, so both go through the readers of forms.ts and signUp.ts before they are shown.
 */
import { ClipboardPen, ExternalLink } from 'lucide-react'
import { publicLink } from '#core/data/pageSettings.ts'
import { write } from '#core/data/write.ts'
import { useEdits } from '#core/frame/useEdits.ts'
import { CopyField } from '#core/programs/CopyField.tsx'
import { Card } from '#core/ui/Card.tsx'
import { CheckboxList } from '#core/ui/CheckboxList.tsx'
import { ColorPalette } from '#core/ui/ColorPalette.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Section } from '#core/ui/Page.tsx'
import { Select } from '#core/ui/Select.tsx'
import { escapeHtml } from '#lib/text.ts'
import { OneRecord } from '../parts/OneRecord.tsx'
import { OpenHead } from '../parts/OpenHead.tsx'
import { useMarketing } from '../parts/useMarketing.ts'
import { audiences } from '../records/audiences.ts'
import { useMailState } from '../records/campaigns.ts'
import { customFields } from '../records/content.ts'
import { saveOver } from '../records/saveOver.ts'
import { formKindOptions, previewFields, readStored, type SignUp, storedFields } from './forms.ts'
import { SignUpForm } from './SignUpForm.tsx'
import { type FormTexts, usualFields, writtenTexts } from './signUp.ts'

/** A sign-up form: what it asks and says, where it stands, and what it looks like. */
export default function FormPage() {
  const { canEdit } = useMarketing()
  // The key gives each form an editor of its own, so no state of one form's editor is carried into
  // the next.
  return (
    <OneRecord table="heraldo_forms" icon={ClipboardPen} noun="form" list="forms">
      {(form) => <FormEditor key={form.id} form={form} canEdit={canEdit} />}
    </OneRecord>
  )
}

/**
 * The first is also the usual colour of a form whose texts name none.
 */
const colors = ['#e11d48', '#2563eb', '#059669', '#d97706', '#1a1a2e']

/** What somebody edits of a form. */
const valuesOf = ({ name, type, fields, audience_id, texts }: SignUp) => ({
  ...{ name, type, fields, audience_id, texts },
})

/**
 * Status is taken from the stored form and not from the edited values: it changes only through
 * save, while all other inputs wait as edits.
 */
function FormEditor({ form, canEdit }: { form: SignUp; canEdit: boolean }) {
  const { id, status, workspace_id } = form
  const lists = audiences.useList(workspace_id).rows
  const custom = customFields.useList(workspace_id).rows
  const { values, changed, opened, edit, settle } = useEdits(`form ${id}`, valuesOf(form))
  const { data: server } = useMailState()
  // For showing only: gaps are filled with the usual wording. What gets stored stays in
  // values.texts.
  const texts = writtenTexts(values.texts)
  // Builds on values.texts and not on the filled texts, so only what somebody touched is stored.
  // Changing the button of a new form adds just that key, and its heading goes on following the
  // usual wording. Writing the filled texts back would freeze all of them.
  const say = (key: keyof FormTexts) => (text: string) =>
    edit({ texts: { ...(values.texts as object), [key]: text } })
  // Text that isn't valid JSON reads as an empty list, so nothing is ticked then.
  const asked = readStored(values.fields)
  // Undefined while the lists load, or when no audience is chosen; the form is then treated like
  // one without confirmation.
  const audience = lists.find((list) => list.id === values.audience_id)

  // SignUpForm shows one of two texts after sending, depending on whether the visitor has to
  // confirm. Only the one that this audience leads to is offered for editing; the other stays
  // stored as it is.
  const afterwards = audience?.double_optin ? 'confirm' : 'thanks'

  // Called without next it stores the edits; with next it also sets the status, in the same write,
  // so a form never goes online without the edits made just before.
  const save = async (next?: string) => {
    // A new status has to be written even when nothing was edited.
    if (!next && changed.length === 0) return
    // Merging takes three versions: the values as opened, as edited here, and as they stand in the
    // record now. Passing the present ones is what lets a change made elsewhere in the meantime be
    // taken into account. Without next the last spread adds nothing, so the status is left alone.
    await write({
      run: () =>
        saveOver('heraldo_forms', id, (now, merge) => ({
          ...merge(opened, values, valuesOf(now)),
          ...(next && { status: next }),
        })),
      changes: ['heraldo_forms'],
    })
    // Comes after the write has succeeded; if that throws, the edits are not settled.
    await settle('heraldo_forms')
  }
  const address = publicLink(`/signup/${id}`)
  // The heading is free text inside an attribute, so a quotation mark in it would end the title
  // early if it weren't escaped. An emptied heading gives way to the form's name. Height grows by
  // 90 for each field: one field gives 510 and three give 690, while six would give 960 and are
  // held at 900. It follows unsaved edits too, so code that was copied earlier keeps its old
  // height and title.
  const frame = `<iframe src="${escapeHtml(address)}" title="${escapeHtml(texts.heading || form.name)}" style="width:100%;max-width:28rem;height:${Math.min(420 + asked.length * 90, 900)}px;border:0"></iframe>`
  // Own fields follow the usual ones and are told apart by name alone. The email box can't be
  // changed, because a sign-up needs an address.
  const choices = [...usualFields, ...custom].map(({ name, label }) => ({
    value: name,
    label,
    disabled: name === 'email',
  }))
  // The fieldset switches off the inputs inside it for those who may not edit, while the preview
  // and the codes to copy stay usable outside it. Without an audience the head is told that the
  // form isn't ready. The warning about confirming waits until the state of the mail server is
  // known, so it doesn't flash up while loading. Labels can be rewritten only for usual fields
  // that are asked, as own fields bring theirs from their record. The preview gets an empty
  // company because SignUpForm doesn't show one.
  return (
    <>
      <OpenHead
        name={form.name}
        status={status}
        hasChanges={changed.length > 0}
        isReady={Boolean(values.audience_id)}
        save={save}
      />
      <div className="grid grid-cols-1 items-start gap-6 lg:grid-cols-2">
        <fieldset disabled={!canEdit} className="flex min-w-0 flex-col gap-5">
          {!values.audience_id && (
            <Notice tone="warning">Choose the audience that it fills before it goes online.</Notice>
          )}
          {audience?.double_optin && server && (server.missing || !server.countsOpens) && (
            <Notice tone="warning" title="Nobody can confirm yet">
              {server.missing ?? 'The link in the email needs a public address of this server.'}
            </Notice>
          )}
          <div className="grid grid-cols-1 gap-4 sm:grid-cols-2">
            <Field label="Name">
              <Input value={values.name} onValueChange={(name) => edit({ name })} />
            </Field>
            <Field label="Kind">
              <Select
                value={values.type}
                options={formKindOptions}
                onValueChange={(type) => edit({ type })}
              />
            </Field>
            <Field
              label="Who signs up joins"
              className="sm:col-span-2"
              help={
                audience?.double_optin
                  ? 'They confirm by email first, so nobody can sign up others.'
                  : 'The audience takes everybody at once. It can ask them to confirm by email.'
              }
            >
              <Select
                value={values.audience_id}
                placeholder="Choose an audience"
                options={lists.map(({ id: value, name: label }) => ({ value, label }))}
                onValueChange={(audience_id) => edit({ audience_id })}
              />
            </Field>
          </div>
          <Section title="What it asks">
            <div className="grid grid-cols-1 gap-2 sm:grid-cols-2">
              <CheckboxList
                options={choices}
                value={asked}
                onValueChange={(fields) => edit({ fields: storedFields(fields) })}
              />
            </div>
          </Section>
          <Section title="What it says">
            <Field label="Heading">
              <Input value={texts.heading} onValueChange={say('heading')} />
            </Field>
            <Field label="Text">
              <Textarea value={texts.text} onChange={({ target }) => say('text')(target.value)} />
            </Field>
            <div className="grid grid-cols-1 gap-4 sm:grid-cols-2">
              <Field label="Button">
                <Input value={texts.button} onValueChange={say('button')} />
              </Field>
              <ColorPalette
                label="Colour"
                value={texts.color}
                onChange={say('color')}
                presets={colors}
              />
            </div>
            <Field label="Afterwards">
              <Input value={texts[afterwards]} onValueChange={say(afterwards)} />
            </Field>
            <div className="grid grid-cols-1 gap-4 sm:grid-cols-2">
              {usualFields
                .filter(({ name }) => asked.includes(name))
                .map(({ name, label }) => (
                  <Field key={name} label={`Label for ${label.toLowerCase()}`}>
                    <Input value={texts[name]} onValueChange={say(name)} />
                  </Field>
                ))}
            </div>
          </Section>
        </fieldset>
        <div className="flex min-w-0 flex-col gap-5 lg:sticky lg:top-0">
          <Card className="p-6">
            <SignUpForm
              isPreview
              form={{
                id,
                type: values.type,
                company: '',
                texts: values.texts,
                fields: previewFields(asked, custom),
              }}
            />
          </Card>
          {status === 'published' ? (
            <Card className="flex flex-col gap-3">
              <div>
                <p className="flex items-center gap-2 font-medium">
                  Its own page
                  <a
                    href={address}
                    target="_blank"
                    rel="noreferrer"
                    aria-label="Open the page"
                    className="finger-room"
                  >
                    <ExternalLink aria-hidden className="size-4 text-muted-foreground" />
                  </a>
                </p>
                <CopyField label="the address" value={address} />
              </div>
              <div>
                <p className="font-medium">On your website</p>
                <CopyField label="the code for your website" value={frame} />
              </div>
            </Card>
          ) : (
            <p className="text-muted-foreground">
              Its address, and the code for your website, stand here once it is online.
            </p>
          )}
        </div>
      </div>
    </>
  )
}
