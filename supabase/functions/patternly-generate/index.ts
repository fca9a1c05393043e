/*
 * Fills a template with a member's values and stores the result as a row, which is also the
 * answer. The template and the workspace's notation are read with the caller's own client, and the
 * insert alone uses the service client. The reads therefore have to come first: if one of them is
 * refused, the request ends before anything is written with wider rights.
 */
import { z } from 'zod'
import { readList, readNumber, readObject, readText } from '#lib/read.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import { fillTemplate, fillTitle, formatsOf, readRegistry } from '#lib/templates/fillTemplate.ts'
import { asService } from '../_shared/clients.ts'
import { databaseRefusal } from '../_shared/databaseRefusal.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { storable } from '../_shared/mail/storable.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

const party = z.object({
  key: z.string().max(100),
  name: z.string().trim().max(300),
  email: z.string().trim().max(320).optional(),
  role: z.string().trim().max(300).optional(),
})

/**
 * The title is trimmed before its length is checked, so one made of blanks is refused here. It may
 * still hold variables, and can come out empty once they are filled; the insert then falls back to
 * “Document”.
 */
export const body = z.object({
  templateId: z.uuid(),
  workspaceId: z.uuid(),
  title: z.string().trim().min(1).max(500),
  format: z.enum(['pdf', 'docx', 'html']),
  values: z.record(
    z.string().max(100),
    z.union([z.string().max(20_000), z.number(), z.boolean(), z.null()]),
  ),
  /** Of its amounts. */
  currency: z
    .string()
    .regex(/^[A-Z]{3}$/)
    .default('USD'),
  parties: z.array(party).max(20).default([]),
})

/** Fills in a template and keeps the document. Whoever downloads it writes the file. */
export default async function generate(request: Request, host: FunctionHost) {
  const { db, user } = await caller(request, host)
  const asked = await readBody(request, body)
  const { templateId, workspaceId, values, format, parties } = asked
  const place = { p_template_id: templateId, p_workspace_id: workspaceId }
  const { data, error } = await db.rpc('patternly_template_to_fill', place)
  if (error) throw databaseRefusal(error)
  const template = readObject(data)
  const { notation } = dataOf(
    await db.from('workspaces').select('notation').eq('id', workspaceId).single(),
  )
  const registry = readRegistry(template.variables)
  const formats = formatsOf(notation, asked.currency, readText(template.language, 'en'))
  const { check, document, text } = fillTemplate(
    template.body as RichDocument,
    registry,
    values,
    formats,
  )
  // A template that doesn't pass its check is never stored. All its messages go into one refusal:
  // “A” and “B” become “A. B.”
  if (!check.ok) {
    const reasons = check.issues.map(({ message }) => message).join('. ')
    throw new Refusal(422, 'values', `${reasons}.`)
  }
  // The template's version, title and language are copied into the row, so the document keeps what
  // they were when it was filled in. A signature is required as soon as there is one party; the
  // default empty list means none.
  const stored = dataOf(
    await asService(host)
      .from('patternly_generated_documents')
      .insert({
        workspace_id: workspaceId,
        template_id: templateId,
        template_version: readNumber(template.version, 1),
        template_title: readText(template.title, ''),
        title: storable(fillTitle(asked.title, registry, values, formats), 500) || 'Document',
        language: readText(template.language, 'en'),
        jurisdiction_codes: readList(template.jurisdictions).map(String),
        body_tiptap: document as never,
        body_text: text,
        context_values: values,
        output_format: format,
        is_personal: template.is_personal === true,
        signature_required: parties.length > 0,
        signature_parties: parties,
        created_by: user.id,
      })
      .select()
      .single(),
  )
  return reply(stored)
}
