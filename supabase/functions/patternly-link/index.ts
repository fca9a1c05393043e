/*
 * Makes a public link to a template, or changes the password of one; link_id in the parsed body
 * decides which. Both paths need the editor role and write with the service client, so each
 * narrows its own target: a change matches the workspace along with the link, and a new link first
 * looks its template up with the caller's client.
 */
import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { hashPassword } from '../_shared/outside/passwords.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { requireWorkspaceRole } from '../_shared/rights/access.ts'
import { caller } from '../_shared/rights/caller.ts'

const password = z.string().max(200).nullish()

export const body = z.union([
  z.object({
    template_id: z.uuid(),
    workspace_id: z.uuid(),
    title: z.string().trim().max(300).optional(),
    description: z.string().trim().max(2000).optional(),
    output_format: z.enum(['pdf', 'docx', 'html']).default('pdf'),
    collect_email: z.boolean().default(true),
    password,
    max_uses: z.int().min(1).max(1_000_000).nullish(),
    expires_at: z.iso.datetime().nullish(),
    brand_color: z
      .string()
      .regex(/^#[\da-f]{6}$/i)
      .nullish(),
    brand_logo_url: z
      .url({ protocol: /^https$/ })
      .max(2000)
      .nullish(),
    thank_you_message: z.string().max(2000).nullish(),
    notify_emails: z.array(z.email()).max(10).default([]),
  }),
  /** Another password for a link, or none. */
  z.object({ link_id: z.uuid(), workspace_id: z.uuid(), password }),
])

/** Makes links to a template, since their passwords are hashed here and nowhere kept. */
export default async function link(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const asked = await readBody(request, body)
  const { workspace_id } = asked
  await requireWorkspaceRole(person, workspace_id, 'editor')
  const db = asService(host)
  // A missing, null or empty password leaves this undefined. For an existing link the update turns
  // that into null, so sending no password takes the old one away.
  const password_hash = asked.password ? await hashPassword(asked.password) : undefined
  if ('link_id' in asked) {
    const changed = dataOf(
      await db
        .from('patternly_public_links')
        .update({ password_hash: password_hash ?? null })
        .match({ id: asked.link_id, workspace_id, is_active: true })
        .select('id'),
    )
    // A link that is inactive, unknown or of another workspace matches no row, and all three get
    // the same answer.
    if (changed.length === 0) throw new Refusal(404, 'not_found', 'This link has ended.')
    return reply({ id: asked.link_id })
  }
  // The password is taken out here so that its plain text doesn't travel in p_link; only the hash
  // goes to the database. The two ids are passed or checked on their own.
  const { template_id, password: _, workspace_id: __, ...values } = asked
  const own = dataOf(
    await person.db
      .from('patternly_templates')
      .select('id')
      .match({ id: template_id, workspace_id })
      .maybeSingle(),
  )
  if (!own) throw new Refusal(404, 'not_found', 'This template isn’t one of your workspace.')
  const id = dataOf(
    await db.rpc('make_patternly_link', {
      p_template_id: template_id,
      p_link: values,
      p_password_hash: password_hash,
      p_id: person.user.id,
    }),
  )
  return reply({ id })
}
