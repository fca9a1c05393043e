/*
 * Serves a published form to visitors who aren't signed in. The handler at the end reads the body,
 * and its shape leads to one of three paths: opening the form, saving or sending answers, or
 * asking for a place to upload a file. Database functions, called as the service, decide whether a
 * form is open, closed or throttled, and the code here turns their word into a reply or a refusal.
 * Answers and uploads digest the visit in the same way, which is how a file is found again when an
 * answer names it.
 */
import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { checkAnswers } from '#lib/forms/checkAnswers.ts'
import { type FormContent, readContent } from '#lib/forms/form.ts'
import { languageOf, languages, preferred } from '#lib/forms/languages.ts'
import { playerWords } from '#lib/forms/playerWords.ts'
import { respondentEmail, respondentName } from '#lib/forms/respondentName.ts'
import { cleanTheme, withOwnPictures } from '#lib/forms/theme.ts'
import { isObject, readList, readObject, readText } from '#lib/read.ts'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { objectStoreOf } from '../_shared/files/objectStoreOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { keyedDigest } from '../_shared/outside/codes.ts'
import { OutsideRefusal, openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { takeFile } from '../_shared/outside/takeFile.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { callerNetwork } from '../_shared/rights/callerAddress.ts'

const slug = z.string().min(1).max(100)
/** Made by the page for one visit, and known to it alone. */
const visit = z.string().regex(/^[\w-]{32,100}$/)
/**
 * Answers and uploads must name the version they were made for, since they are checked against its
 * questions and not against newer ones.
 */
const place = { slug, version: z.uuid(), visit }

/**
 * The order matters: Zod takes the first shape that fits and drops unknown keys. The last shape
 * needs little more than a slug, so placed first it would turn sent answers into a mere opening.
 */
export const body = z.union([
  z.object({
    ...place,
    /** Counts the saves of a visit, which may arrive in another order. */
    step: z.int().min(0).max(1_000_000),
    isFinal: z.boolean(),
    answers: z.record(z.string().max(100), z.unknown()),
    others: z.record(z.string().max(100), z.string().max(1000)).default({}),
    language: z.string().max(10),
  }),
  z.object({
    ...place,
    question: z.string().max(100),
    file: z.object({ name: z.string().min(1).max(500), size: z.int().min(0) }),
  }),
  z.object({ slug, version: z.uuid().optional() }),
])

type Asked = z.output<typeof body>
type Sent = Extract<Asked, { isFinal: boolean }>
type FileWish = Extract<Asked, { question: string }>

/** Letters of all answers of one visitor. The database, which spaces them out, takes a few more. */
const mostStored = 350_000

/** In the language that whoever asks has read, or that their browser would like best. */
const closed = (request: Request, language?: string) => {
  // The weights are cut off and the order is kept, so “de-CH, en;q=0.8” becomes de-CH and then en.
  const wanted = (request.headers.get('accept-language') ?? '')
    .split(',')
    .map((tag) => tag.split(';')[0]!.trim())
  const codes = languages.map(({ code }) => code)
  return new Refusal(
    410,
    'closed',
    playerWords(language ?? preferred(codes, wanted) ?? 'en').closed,
  )
}
const busy = () =>
  new Refusal(429, 'throttled', 'Very many answers come from here. Please try again in a while.')

/** What is shown to visitors: never what else its author has set. */
const shown = ({ settings, theme, questions, ...form }: FormContent) => ({
  ...form,
  theme: cleanTheme(theme),
  questions: questions.map(withOwnPictures),
  settings: {
    showQuestionNumbers: settings.showQuestionNumbers,
    showProgress: settings.showProgress,
    redirectUrl: settings.redirectUrl,
  },
})

async function open(
  request: Request,
  host: FunctionHost,
  asked: { slug: string; version?: string },
  from: string,
) {
  // Without a version the argument is left out altogether, and the database picks one, which is
  // also how a running test spreads its visitors.
  const found = readObject(
    dataOf(
      await asService(host).rpc('inquira_open', {
        p_slug: asked.slug,
        p_network: from,
        ...(asked.version && { p_version_id: asked.version }),
      }),
    ),
  )
  if (!found.version_id) throw closed(request)
  const snapshot = readObject(found.snapshot)
  const form = readContent(snapshot)
  const further = readList(snapshot.languages).flatMap((each) =>
    isObject(each) ? languageOf(readText(each.code, '')) : [],
  )
  // The form's own language comes first, and words for the page are sent for just the languages
  // listed here.
  const spoken = [languageOf(form.language), ...further]
  return {
    version: readText(found.version_id, ''),
    form: shown(form),
    languages: spoken,
    translations: readObject(snapshot.translations) as Record<string, Record<string, string>>,
    words: Object.fromEntries(spoken.map(({ code }) => [code, playerWords(code)])),
  }
}

async function versionOf(
  request: Request,
  host: FunctionHost,
  { slug: p_slug, version }: Sent | FileWish,
) {
  const found = readObject(
    dataOf(await asService(host).rpc('inquira_version', { p_slug, p_version_id: version })),
  )
  // Closing a form must not stop it here: a visitor who has sent already is recognised only later,
  // by inquira_take_answers, and is then told that the answer arrived.
  if (!found.form_id) throw closed(request)
  return {
    formId: readText(found.form_id, ''),
    workspaceId: readText(found.workspace_id, ''),
    ownerId: readText(found.owner_id, ''),
    form: readContent(found.snapshot),
  }
}

function deviceOf(request: Request): string {
  const agent = request.headers.get('user-agent') ?? ''
  // Tablets are tested first, as an iPad may call itself mobile too. Android counts as a tablet
  // only if no “mobile” follows, so “Android 14; Mobile” goes on to the next line.
  if (/ipad|tablet|android(?!.*mobile)/i.test(agent)) return 'tablet'
  return /mobi|iphone|android/i.test(agent) ? 'mobile' : 'desktop'
}

/** Files are answered by their ids, and stored as the addresses at which they lie. */
async function withFiles(host: FunctionHost, sent: Sent, p_visit: string, form: FormContent) {
  const uploads = form.questions.filter(({ type }) => type === 'file_upload')
  // Spares the query for the visit's files when no upload question has an answer.
  if (!uploads.some(({ id }) => sent.answers[id])) return sent.answers
  const files = readObject(
    dataOf(
      await asService(host).rpc('inquira_visit_files', { p_version_id: sent.version, p_visit }),
    ),
  )
  const { url } = objectStoreOf(host)
  const answers = uploads.map(({ id }) => {
    const file = readObject(files[readText(sent.answers[id], '')])
    // The file must belong to this visit and to this very question. Otherwise the path is empty,
    // and the answer becomes an empty text.
    const path = file.question_id === id ? readText(file.path, '') : ''
    return [id, path && `${url}/${path}`] as const
  })
  // Spread last, so what was sent for an upload question is replaced by an address built here and
  // a visitor can't supply one of their own.
  return { ...sent.answers, ...Object.fromEntries(answers) }
}

async function take(request: Request, host: FunctionHost, sent: Sent, from: string) {
  const { form } = await versionOf(request, host, sent)
  // The database gets only this digest. takeUpload must use the same label, or the files of a
  // visit would no longer be found.
  const p_visit = keyedDigest(host, `form visit ${sent.visit}`)
  const { answers, mistake } = checkAnswers(
    form,
    await withFiles(host, sent, p_visit, form),
    sent.others,
    sent.isFinal,
  )
  // Mistakes count only for the final step; before that a visit may be saved with required answers
  // still open.
  if (sent.isFinal && mistake) {
    const { text, key, questionId } = mistake
    throw new OutsideRefusal(422, 'mistake', text, { key, questionId })
  }
  // Measured after the check, so answers that were dropped don't count towards the limit.
  if (JSON.stringify(answers).length > mostStored) {
    throw new Refusal(413, 'too_long', 'These answers are too long together. Please shorten them.')
  }
  const status = dataOf(
    await asService(host).rpc('inquira_take_answers', {
      p_version_id: sent.version,
      p_visit,
      p_network: from,
      p_step: sent.step,
      p_is_final: sent.isFinal,
      p_response: {
        answers: answers as never,
        respondent: respondentName({ answers }, form.questions).slice(0, 300),
        email: respondentEmail({ answers }, form.questions)?.slice(0, 320) ?? null,
        device: deviceOf(request),
        language: sent.language,
      },
    }),
  )
  if (status === 'closed') throw closed(request, sent.language)
  if (status === 'throttled') throw busy()
  // A step that was saved but isn't final gives false here, and so does every other status not
  // handled above.
  return { isSent: status === 'sent' }
}

async function takeUpload(request: Request, host: FunctionHost, asked: FileWish, from: string) {
  const { formId, workspaceId, ownerId, form } = await versionOf(request, host, asked)
  const question = form.questions.find(({ id }) => id === asked.question)
  if (question?.type !== 'file_upload') throw closed(request)
  const { maxFileSizeMB = 10, allowedFileTypes } = question.validation ?? {}
  // One id serves three ends: it is part of the folder, it names the noted file, and the page
  // sends it back as the answer.
  const id = randomUUID()
  // The author's limit is held between 1 and 500 MB, so 0 becomes 1 and 9000 becomes 500; without
  // one it is 10.
  const { path, name, uploadUrl, contentType } = await takeFile(host, {
    ...asked.file,
    folder: `${workspaceId}/inquira/answers/${formId}/${id}`,
    mostMB: Math.min(Math.max(maxFileSizeMB, 1), 500),
    kinds: allowedFileTypes,
    ownerId,
  })
  // The file is noted before the upload address is handed out, so a visit that is throttled or
  // closed never receives one.
  const status = dataOf(
    await asService(host).rpc('inquira_note_file', {
      p_version_id: asked.version,
      p_visit: keyedDigest(host, `form visit ${asked.visit}`),
      p_network: from,
      p_file: { id, question_id: question.id, path, name, size: asked.file.size },
    }),
  )
  if (status === 'throttled') throw busy()
  if (status !== 'open') throw closed(request)
  return { id, uploadUrl, contentType }
}

/** The page of a form: shows it, saves each step of a visit, and takes the answers. */
export default openToOutsiders(async (request, host) => {
  const asked = await readBody(request, body)
  // The database sees a shortened digest of the caller's network, which is enough to count
  // requests that come from the same place.
  const from = keyedDigest(host, `visitor ${callerNetwork(request)}`).slice(0, 32)
  // The keys tell the shapes apart reliably because parsing has removed those that don't belong to
  // the shape that fitted.
  if ('isFinal' in asked) return reply(await take(request, host, asked, from))
  if ('question' in asked) return reply(await takeUpload(request, host, asked, from))
  return reply(await open(request, host, asked, from))
})
