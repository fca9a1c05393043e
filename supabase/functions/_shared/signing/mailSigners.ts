import type { Database } from '#lib/database.generated.ts'
import { readFilled, readObject } from '#lib/read.ts'
import { fillVariables } from '#lib/signing/fillVariables.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { type FunctionHost, requiredEnv } from '../host.ts'
import { countLetter, isThrottled } from '../mail/countLetter.ts'
import { letter } from '../mail/letter.ts'
import { replyToOf } from '../mail/replyToOf.ts'
import { readBranding } from './branding.ts'
import { requireReachableLinks } from './requireReachableLinks.ts'

/** What a sender reads where messages only stay on the server. */
export const noMailServer = 'No mail server is set up. Hand over the links yourself.'

type Signer = Database['public']['Tables']['inkseal_signers']['Row']

interface MailResult {
  signer_id: string
  email: string
  success: boolean
  error?: string
  /** There were too many letters for now; this one can go out later. */
  mustWait?: boolean
}

interface Mailing {
  /** Some of those whose turn it is; all of them without it. */
  only?: readonly string[]
  /** Leaves out those who have their link already. */
  isFirst?: boolean
  isReminder?: boolean
  /** In place of the agreement's own message. */
  message?: string | null
}

/** Mails their links to those whose turn it is to sign. */
export async function mailSigners(
  host: FunctionHost,
  documentId: string,
  { only, isFirst = false, isReminder = false, message }: Mailing = {},
): Promise<MailResult[]> {
  requireReachableLinks(host)
  const db = asService(host)
  // Whoever is away may have handed this over.
  dataOf(await db.rpc('inkseal_delegate_signers', { p_document_id: documentId }))
  const [document, signers, links] = await Promise.all([
    db
      .from('inkseal_documents')
      .select('*, workspaces (name, timezone)')
      .eq('id', documentId)
      .single(),
    db.rpc('inkseal_current_signers', { p_document_id: documentId }),
    db
      .from('inkseal_links')
      .select('signer_id, token')
      .match({ document_id: documentId, way: 'mail' }),
  ])
  const failure = document.error ?? signers.error ?? links.error
  if (failure) throw failure
  const { title, workspaces, expires_at, workspace_id, owner_id, created_by } = document.data!
  const branding = await readBranding(host, workspace_id)
  const company = branding?.company ?? workspaces.name
  const senderId = owner_id ?? created_by
  const profile = senderId
    ? await db.from('profiles').select('display_name').eq('user_id', senderId).maybeSingle()
    : undefined
  if (profile?.error) throw profile.error
  const person = readFilled(profile?.data?.display_name)
  const sender = person && person !== company ? `${person} (${company})` : company
  const tokens = new Map(links.data?.map(({ signer_id, token }) => [signer_id, token]))
  const text = message?.trim() || document.data!.message?.trim()
  const zone = workspaces.timezone
  const until =
    expires_at &&
    `${new Intl.DateTimeFormat('en-GB', { dateStyle: 'medium', timeStyle: 'short', timeZone: zone }).format(new Date(expires_at))} (${zone})`
  const answers = await replyToOf(host, senderId)

  const mail = async ({ id, name, email, stands_in_for }: Signer) => {
    const absent = readFilled(readObject(stands_in_for).name)
    const result = { signer_id: id, email }
    const fill = (template: string | undefined) => {
      const written = readFilled(template)
      return (
        written &&
        fillVariables(written, {
          sender,
          company,
          signer_name: name,
          document_name: title,
          expiry_date: until || '',
        })
      )
    }
    const subject = fill(branding?.email_subject_template) ?? `Please sign “${title}”`
    const written = letter({
      from: company,
      to: email,
      // A subject is one line.
      subject: (isReminder ? `Reminder: ${subject}` : subject).replace(/\s+/g, ' '),
      heading: title,
      paragraphs: [
        fill(branding?.email_body_template) ??
          `Hello ${name}, ${sender} asks you to read and sign this agreement.`,
        ...(absent ? [`You sign in place of ${absent}, who is away.`] : []),
        ...(text ? [text] : []),
        ...(until ? [`You can sign it until ${until}.`] : []),
      ],
      button: {
        label: 'Read and sign',
        link: `${requiredEnv(host, 'PAGE_URL')}/sign/${tokens.get(id)}`,
      },
      note: 'This link is yours alone: whoever has it can sign for you. Don’t pass it on.',
      look: branding?.look,
    })
    let mustWait = false
    const error = await countLetter(host, {
      ...{ to: email, senderId, workspaceId: workspace_id },
      about: `agreement ${documentId}`,
    })
      .then(() => host.sendMail({ ...written, ...answers }))
      .then(
        (isSent) => (isSent ? null : noMailServer),
        (reason: Error) => {
          mustWait = isThrottled(reason)
          return reason.message || 'The mail server did not accept the message.'
        },
      )
    dataOf(
      await db.rpc('inkseal_note_mail', {
        p_signer_id: id,
        p_error: error as string,
        p_is_reminder: isReminder,
      }),
    )
    return error ? { ...result, success: false, error, mustWait } : { ...result, success: true }
  }
  return Promise.all(
    (signers.data ?? [])
      .filter(({ id, notified_at }) => (only?.includes(id) ?? true) && !(isFirst && notified_at))
      .map(mail),
  )
}

/** How it went, in the form that every caller reads. */
export function answerOf(results: readonly MailResult[]) {
  const failed = results.find(({ success }) => !success)
  return {
    success: results.length > 0 && !failed,
    signers_notified: results.filter(({ success }) => success).length,
    results,
    ...(results.length === 0 && { error: 'Nobody has to sign at the moment.' }),
    // Without a mail server it is nobody's own letter that failed.
    ...(failed && {
      error: failed.error === noMailServer ? noMailServer : `${failed.email}: ${failed.error}`,
    }),
  }
}
