import { z } from 'zod'
import { readObject, readText } from '#lib/read.ts'
import { isSignedByHand } from '#lib/signing/fieldTypes.ts'
import { asService } from '../clients.ts'
import { databaseRefusal } from '../databaseRefusal.ts'
import type { FunctionHost } from '../host.ts'
import { mailServer } from '../mail/smtp.ts'
import { tooManyTries } from '../outside/links.ts'
import { Refusal } from '../reply.ts'
import { callerAddress } from '../rights/callerAddress.ts'
import { openFileFor, readUnchanged } from './agreementFile.ts'
import { drawFields, type FilledField } from './drawFields.ts'
import { mailCopy } from './mailCopy.ts'
import { isModestPicture } from './modestPicture.ts'
import { openAgreement } from './sendAgreement.ts'

/** What people type, without the one character that the database can't keep. */
const text = (atMost: number) =>
  z
    .string()
    .max(atMost)
    .transform((typed) => typed.replaceAll('\0', ''))

/** What a signer does, whichever way they came in. */
export const act = z.discriminatedUnion('action', [
  z.object({ action: z.literal('open') }),
  z.object({ action: z.literal('consent'), words: text(2000) }),
  z.object({
    action: z.literal('sign'),
    values: z.record(z.uuid(), text(700_000)),
    signature: z.string().max(700_000),
    /** Of the page that the signer read. */
    form: z.string().max(40).optional(),
    /** The signer's own calendar day. */
    day: z.string().max(10).optional(),
    /** How long they had the page open. */
    seconds: z.number().int().min(0).max(1_000_000).optional(),
  }),
  z.object({ action: z.literal('decline'), reason: text(2000) }),
  z.object({ action: z.literal('copy') }),
  /** How the signer deals with the page; they were told that it is noted. */
  z.object({
    action: z.literal('visit'),
    events: z
      .array(
        z.discriminatedUnion('type', [
          z.object({
            type: z.literal('viewed_page'),
            ago: z.number(),
            page: z.int(),
            ms: z.number(),
            depth: z.number(),
          }),
          z.object({
            type: z.literal('left_field'),
            ago: z.number(),
            field: z.uuid(),
            ms: z.number(),
            filled: z.boolean(),
            errors: z.int(),
          }),
        ]),
      )
      .max(200),
  }),
])
export type Act = z.infer<typeof act>

/** Says who came and how; the database finds the signer and checks the rest. */
export type Entry =
  | { token: string; session?: string; can_mail: boolean }
  | { in_person: string; user_id: string; session?: string }
  | { document_id: string; user_id: string; session?: string }

interface Page {
  /** An agreement that was sent without the backend: by hand, or before its call failed. */
  unopened?: string
  step?: string
  agreement?: { id: string; file?: string; signed_file?: string; sha256?: string }
  fields?: FilledField[]
  signer?: { id: string; email: string }
}

/** Does one thing in the ceremony and answers with the page as it is afterwards. */
export async function actInCeremony(
  request: Request,
  host: FunctionHost,
  entry: Entry,
  what: Act,
): Promise<Response> {
  const db = asService(host)
  const known = {
    ...entry,
    ip: callerAddress(request),
    agent: request.headers.get('user-agent') ?? undefined,
    ...(what.action === 'sign' && { day: what.day, seconds: what.seconds, form: what.form }),
  }
  const done = <T>({ data, error }: { data: T; error: object | null }) => {
    if (error) throw databaseRefusal(error)
    return data
  }
  const read = async (): Promise<Page> => {
    const page = readObject(done(await db.rpc('inkseal_read_ceremony', { p_entry: known }))) as Page
    if (!page.unopened) return page
    await openAgreement(host, page.unopened)
    return read()
  }

  switch (what.action) {
    case 'consent':
      done(await db.rpc('inkseal_consent', { p_entry: known, p_words: what.words }))
      break
    case 'decline':
      done(await db.rpc('inkseal_decline', { p_entry: known, p_reason: what.reason }))
      break
    case 'sign': {
      const page = await read()
      if (page.step === 'open') await checkValues(host, page, what)
      done(
        await db.rpc('inkseal_sign', {
          p_entry: known,
          p_values: what.values,
          p_signature: what.signature,
        }),
      )
      break
    }
    case 'visit':
      done(await db.rpc('inkseal_note_visit', { p_entry: known, p_events: what.events }))
      return Response.json({})
    case 'copy': {
      const { agreement, signer } = await read()
      if (!agreement || !signer)
        throw new Refusal(401, 'unauthorized', 'Please verify that it is you again.')
      // Each one is a message with a file.
      const mayMail = done(
        await db.rpc('count_outside_try', { p_link_id: signer.id, p_purpose: 'copy' }),
      )
      if (!mayMail) throw tooManyTries()
      return Response.json({ success: await mailCopy(host, agreement.id, signer.email) })
    }
  }
  return Response.json(await withFiles(host, await read()))
}

/** Before anything is written: the file is still the one that was sent, and the values can stand in it. */
async function checkValues(host: FunctionHost, page: Page, what: Act & { action: 'sign' }) {
  const { file, sha256 } = page.agreement ?? {}
  await readUnchanged(host, readText(file, ''), readText(sha256, ''))
  const filled = (page.fields ?? []).flatMap((field) => {
    const value = what.values[(field as FilledField & { id: string }).id]
    return value?.trim() ? [{ ...field, value }] : []
  })
  const pictures = [
    what.signature,
    ...filled.flatMap(({ field_type, value }) => (isSignedByHand(field_type) ? [value] : [])),
  ]
  if (!pictures.every(isModestPicture)) {
    throw new Refusal(422, 'no_signature', 'Your signature can’t be read. Please sign again.')
  }
  const signature = {
    field_type: 'signature',
    page_number: 1,
    x: 0,
    y: 0,
    width: 180,
    height: 50,
    font_size: 12,
    font_family: null,
    value: what.signature,
  }
  const { unwritten } = await drawFields({ width: 612, height: 792 }, [...filled, signature]).catch(
    () => {
      throw new Refusal(422, 'no_signature', 'Your signature can’t be read. Please sign again.')
    },
  )
  if (unwritten.length > 0) {
    throw new Refusal(
      422,
      'unwritable',
      `The signed file can't show these characters yet: ${unwritten.slice(0, 10).join(' ')}. Write them in Latin letters.`,
    )
  }
}

/** Files travel as addresses that end after an hour. */
async function withFiles(host: FunctionHost, page: Page) {
  const { agreement } = page
  if (!agreement) return page
  const open = (path: string | undefined) => path && openFileFor(host, path)
  const [file, signed_file] = await Promise.all([open(agreement.file), open(agreement.signed_file)])
  return {
    ...page,
    mails: mailServer(host.env) !== undefined,
    agreement: { ...agreement, file, signed_file },
  }
}
