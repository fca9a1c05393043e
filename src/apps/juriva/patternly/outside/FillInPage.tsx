/*
 * Takes a visitor from a link to a finished document without an account. The token from the
 * address is sent to the patternly-form function, which answers with the form or asks for a
 * password first. The answers go to the same function, now with values, name and e-mail, and the
 * document comes back. It is then written as a file in the browser, and a closing page offers the
 * download again. The password stays in the page's state, since both calls need it.
 */
import { FileCheck2, FileText, LockKeyhole } from 'lucide-react'
import { type CSSProperties, useEffect, useState } from 'react'
import { useParams } from 'react-router'
import { callOutside, PortalHttpError } from '#core/outside/callOutside.ts'
import { OutsideButton } from '#core/outside/OutsideButton.tsx'
import { OutsideForm, OutsideInput } from '#core/outside/OutsideForm.tsx'
import { OutsideMessage } from '#core/outside/OutsideMessage.tsx'
import { useTyped } from '#core/outside/useTyped.ts'
import type { PaperFormat } from '#core/papers/savePaper.ts'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import type { RichDocument } from '#lib/richText/document.ts'
import type { SigningParty } from '#lib/templates/html.ts'
import { type TemplateVariable, untouched } from '#lib/templates/variable.ts'
import { VisitorField } from './VisitorField.tsx'

/**
 * What the first call returns: the fields to fill in and the look of the sender, whose colour and
 * logo may be missing.
 */
interface Form {
  title: string
  description: string | null
  company: string
  color: string | null
  logo: string | null
  collectsEmail: boolean
  currency: string
  fields: TemplateVariable[]
}

/**
 * What the second call returns. It carries all that is needed to write the file, so downloading
 * again needs no further call.
 */
interface Made {
  title: string
  language: string
  format: PaperFormat
  body: RichDocument
  /** Who signs it. */
  parties: SigningParty[]
  thanks: string | null
}

/**
 * Gives false for errors of another kind, such as a lost connection, so comparing the result with
 * a code is fine for whatever was caught.
 */
const codeOf = (error: unknown) => error instanceof PortalHttpError && error.body.code

/** A template for people without an account: they fill it in, and have their document. */
export default function FillInPage() {
  const { token = '' } = useParams()
  const [password, setPassword] = useState('')
  // This and the next three states decide which screen is shown, in the order of the returns
  // below.
  const [isLocked, setLocked] = useState(false)
  const [form, setForm] = useState<Form>()
  const [made, setMade] = useState<Made>()
  const [failure, setFailure] = useState<string>()
  const [busy, setBusy] = useState(false)

  // Fetches the form, at first without a password and then again with the one typed into the lock
  // screen.
  const open = async (given?: string) => {
    setBusy(true)
    setFailure(undefined)
    try {
      // Spreading undefined or an empty string adds nothing, so the password key is absent unless
      // there is one.
      const body = { token, ...(given && { password: given }) }
      const found = await callOutside<Form>('patternly-form', { body })
      // The lock screen is tested first below, so it must be lifted for the form to appear.
      setLocked(false)
      setForm(found)
      document.title = found.title
    } catch (error) {
      const code = codeOf(error)
      // A link with a password is not a failure but a question to the visitor. Other errors show
      // their message, on the lock screen if that is already open.
      if (code === 'password') setLocked(true)
      else setFailure((error as Error).message)
    } finally {
      setBusy(false)
    }
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each link.
  useEffect(() => void open(), [token])

  if (isLocked) {
    return (
      <OutsideForm
        icon={LockKeyhole}
        title="This link has a password"
        intro="Whoever sent it to you knows it."
        error={failure}
        busy={busy}
        onSubmit={() => void open(password)}
      >
        <OutsideInput
          autoFocus
          type="password"
          aria-label="Password"
          value={password}
          onChange={({ target }) => setPassword(target.value)}
          className="mt-6"
        />
        <OutsideButton type="submit" busy={busy} disabled={!password} className="mt-3 w-full">
          Open
        </OutsideButton>
      </OutsideForm>
    )
  }
  // Must come before the form, which stays set after submitting; the other way round, the closing
  // page would not appear.
  if (made) return <Done made={made} />
  if (form) return <FillIn form={form} token={token} password={password} onMade={setMade} />
  // Reached when no form could be loaded. Errors from submitting belong to FillIn and are shown
  // there.
  if (failure) return <OutsideMessage title="This link can’t be opened">{failure}</OutsideMessage>
  return (
    <div role="status" aria-label="Loading" className="mx-auto max-w-xl space-y-4 px-5 py-16">
      <Skeleton className="h-10 w-2/3" />
      <Skeleton className="h-64 w-full" />
    </div>
  )
}

interface FillInProps {
  form: Form
  token: string
  /**
   * Empty when the link asked for none.
   */
  password: string
  onMade: (made: Made) => void
}

/**
 * Draws the fields of the template, then the name and, if the form wants it, the e-mail. A field
 * without an answer of its own shows its default; Object.hasOwn is used because the keys come from
 * the template, and one like “constructor” would otherwise find something inherited. The sender's
 * colour is set as a CSS variable around the form.
 */
function FillIn({ form, token, password, onMade }: FillInProps) {
  // The three parts are one typed state, so each change passes all of them and replaces just its
  // own.
  const [{ values, name, email }, setTyped, forget] = useTyped(token, 'answers', {
    values: untouched(form.fields),
    name: '',
    email: '',
  })
  const [failure, setFailure] = useState<string>()
  const [busy, setBusy] = useState(false)
  const submit = async () => {
    setBusy(true)
    setFailure(undefined)
    try {
      // The e-mail is sent as an empty string when the form does not collect it.
      const body = { token, name, email, values, ...(password && { password }) }
      const found = await callOutside<Made>('patternly-form', { body })
      // Called once the document has arrived, so a failed submission leaves the typed answers in
      // place.
      forget()
      // Comes before saving, so that the closing page with its second download is there while the
      // file is still being written.
      onMade(found)
      await save(found)
    } catch (error) {
      setFailure((error as Error).message)
    } finally {
      setBusy(false)
    }
  }
  return (
    <div style={form.color ? ({ '--primary-fill': form.color } as CSSProperties) : undefined}>
      <OutsideForm
        masthead={
          <p className="flex items-center gap-3 font-medium">
            {form.logo && <img src={form.logo} alt="" className="max-h-10 max-w-40" />}
            {form.company}
          </p>
        }
        icon={FileText}
        title={form.title}
        intro={form.description || 'Fill this in, and your document is ready at once.'}
        error={failure}
        busy={busy}
        onSubmit={() => void submit()}
      >
        <div className="mt-6 flex w-full flex-col gap-4">
          {form.fields.map((field) => (
            <VisitorField
              key={field.key}
              field={field}
              currency={form.currency}
              value={Object.hasOwn(values, field.key) ? values[field.key] : field.default_value}
              onChange={(value) =>
                setTyped({ name, email, values: { ...values, [field.key]: value } })
              }
            />
          ))}
          <VisitorField
            field={{ key: 'name', label: 'Your name', variable_type: 'string' }}
            value={name}
            onChange={(value) => setTyped({ name: String(value), email, values })}
          />
          {form.collectsEmail && (
            <VisitorField
              field={{
                key: 'email',
                label: 'Your e-mail',
                variable_type: 'email',
                validation: { required: true },
              }}
              value={email}
              onChange={(value) => setTyped({ name, email: String(value), values })}
            />
          )}
          <OutsideButton type="submit" busy={busy} className="mt-2 w-full">
            Make my document
          </OutsideButton>
        </div>
      </OutsideForm>
    </div>
  )
}

/**
 * Writes the document in the format that came with it. Used right after submitting and again by
 * the button on the closing page.
 */
async function save({ title, language, body, parties, format }: Made) {
  // What writes the file weighs more than the page.
  const { saveDocument } = await import('../generate/writeDocument.ts')
  await saveDocument({ title, language, body, parties }, format)
}

/**
 * A missing or empty thanks gives way to the standard sentence.
 */
const Done = ({ made }: { made: Made }) => (
  <OutsideMessage
    icon={<FileCheck2 aria-hidden className="mb-4 size-10 text-success" />}
    title="Your document is ready"
  >
    {made.thanks || 'It is among your downloads.'}
    <OutsideButton variant="secondary" className="mt-6" onClick={() => void save(made)}>
      Download again
    </OutsideButton>
  </OutsideMessage>
)
