/*
 * Sends one person the signed file of a finished agreement, as an attachment or, when it is too
 * large, as a link only. The file is looked up and compared with its recorded digest first, and
 * the letter is put together after that, so a file that fails the check is never mailed.
 */
import { Buffer } from 'node:buffer'
import { exactly } from '#lib/searchPattern.ts'
import { fileNamePart } from '#lib/text.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { type FunctionHost, requiredEnv } from '../host.ts'
import { letter } from '../mail/letter.ts'
import { replyToOf } from '../mail/replyToOf.ts'
import { Refusal } from '../reply.ts'
import { pathOfFile, readUnchanged } from './agreementFile.ts'
import { readBranding, senderOf } from './branding.ts'

/** Many mail servers refuse larger messages; the link leads to the file all the same. */
const mostBytes = 8_000_000

/** Mails the signed file to one of its signers, or to a member of the workspace. False without a mail server. */
export async function mailCopy(
  host: FunctionHost,
  documentId: string,
  email: string,
): Promise<boolean> {
  const db = asService(host)
  const document = dataOf(
    await db
      .from('inkseal_documents')
      .select('title, signed_file_url, workspace_id, owner_id, created_by')
      .eq('id', documentId)
      .single(),
  )
  const { title, signed_file_url, workspace_id, owner_id, created_by } = document
  const path = pathOfFile(signed_file_url)
  // The path is needed for both the digest and the file, so nothing can go on without it.
  if (!path) throw new Refusal(409, 'not_ready', 'The signed file is still being made.')
  // The digest has to exist, hence `single`. The link may be absent: a signer has one by mail and
  // gets a button to their signing page, anyone else gets the agreement's page in the workspace.
  // `limit(1)` is there because one address can belong to several signers, and `maybeSingle` fails
  // on more than one row.
  const [digest, link] = await Promise.all([
    db
      .from('inkseal_file_digests')
      .select('sha256')
      .eq('document_id', documentId)
      .eq('path', path)
      .single(),
    db
      .from('inkseal_links')
      .select('token, inkseal_signers!inner (email)')
      .eq('document_id', documentId)
      .eq('way', 'mail')
      .ilike('inkseal_signers.email', exactly(email))
      .limit(1)
      .maybeSingle(),
  ])
  if (digest.error ?? link.error) throw digest.error ?? link.error
  const bytes = await readUnchanged(host, path, digest.data!.sha256)

  const branding = await readBranding(host, workspace_id)
  const page = requiredEnv(host, 'PAGE_URL')
  // Measured before encoding. Base64 adds a third, so a file of 8,000,000 bytes takes up about
  // 10.7 million characters in the message.
  const isAttached = bytes.length <= mostBytes
  return host.sendMail({
    ...letter({
      from: await senderOf(host, workspace_id),
      to: email,
      subject: `Signed: ${title}`,
      heading: 'Everyone has signed',
      paragraphs: [
        isAttached
          ? `“${title}” is complete. The signed file with its certificate is attached.`
          : `“${title}” is complete. The signed file with its certificate is too large for a message; open it here.`,
      ],
      button: {
        label: 'Open the agreement',
        link: link.data
          ? `${page}/sign/${link.data.token}`
          : `${page}/inkseal/documents/${documentId}`,
      },
      note: 'Keep the file as it is: its certificate says how anyone can check that nothing was changed.',
      look: branding?.look,
    }),
    ...(await replyToOf(host, owner_id ?? created_by)),
    ...(isAttached && {
      attachments: [
        {
          filename: `${fileNamePart(title) || 'agreement'}-signed.pdf`,
          contentType: 'application/pdf',
          content: Buffer.from(bytes).toString('base64'),
          encoding: 'base64',
        },
      ],
    }),
  })
}
