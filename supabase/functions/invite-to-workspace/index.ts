import { z } from 'zod'
import { capitalize } from '#lib/text.ts'
import type { Client } from '../_shared/clients.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { mailInvitation, refuseInvitation } from '../_shared/mail/mailInvitation.ts'
import { suiteName } from '../_shared/mail/productName.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

const email = z.string().trim().toLowerCase().pipe(z.email())
const financeRole = z.enum(['ledgra_admin', 'ledgra_bookkeeper', 'ledgra_viewer'])
export const body = z.union([
  z.object({
    workspaceId: z.uuid(),
    email,
    role: z.enum(['admin', 'editor', 'viewer']),
    /** The app that they are invited from, and land in. */
    app: z.stringFormat('app', /^[a-z]{1,20}$/).optional(),
  }),
  // Somebody who works there, to HR alone.
  z.object({ workplaceId: z.uuid(), email }),
  // Somebody outside, to the caller's forms alone.
  z.object({ formsOf: z.uuid(), email, role: z.enum(['viewer', 'commenter']) }),
  z.object({ companyId: z.uuid(), email, level: z.enum(['admin', 'editor', 'auditor']) }),
  // With one of the roles that all books know, or one of their own.
  z.object({ booksId: z.uuid(), email, role: z.union([financeRole, z.uuid()]) }),
])
type Invitation = z.infer<typeof body>

/** Invites an address to a workspace, or with a role to a company or its books, and mails the link. */
export default async function inviteToWorkspace(request: Request, host: FunctionHost) {
  const { db, user } = await caller(request, host)
  const asked = await readBody(request, body)
  const { data, error } = await invite(db, asked)
  if (error) refuseInvitation(error)

  const { token, workspace, company, inviter } = data as Letter
  const place = company ?? workspace
  return reply(
    await mailInvitation(
      host,
      {
        to: asked.email,
        token,
        subject: `${inviter} invited you to ${place}`,
        heading: `Join ${place}`,
        line: `${inviter} invited you to ${purpose(asked, suiteName(host))}.`,
        button: token ? 'Accept invitation' : 'Open',
        path: 'booksId' in asked ? '/fiscora' : 'formsOf' in asked ? '/inquira' : '/crewden',
        isToSuite: 'workspaceId' in asked || 'workplaceId' in asked || 'formsOf' in asked,
      },
      user.id,
    ),
  )
}

type Letter = Record<'workspace' | 'inviter', string> & { token: string | null; company?: string }

function invite(db: Client, asked: Invitation) {
  if ('booksId' in asked) {
    const common = financeRole.safeParse(asked.role).data
    return db.rpc('ledgra_invite_member', {
      p_company_id: asked.booksId,
      p_email: asked.email,
      ...(common ? { p_role: common } : { p_role_id: asked.role }),
    })
  }
  if ('workplaceId' in asked) {
    return db.rpc('crewden_invite', { p_workspace_id: asked.workplaceId, p_email: asked.email })
  }
  if ('formsOf' in asked) {
    return db.rpc('inquira_invite', {
      p_workspace_id: asked.formsOf,
      p_email: asked.email,
      p_role: asked.role,
    })
  }
  return 'companyId' in asked
    ? db.rpc('sharewick_invite_member', {
        p_company_id: asked.companyId,
        p_email: asked.email,
        p_level: asked.level,
      })
    : db.rpc('invite_to_workspace', {
        p_workspace_id: asked.workspaceId,
        p_email: asked.email,
        p_role: asked.role,
        p_app: asked.app,
      })
}

const roles = { admin: 'an admin', editor: 'an editor', viewer: 'a viewer' }
const levels = { admin: 'an editor', editor: 'an editor', auditor: 'an auditor' }

function purpose(asked: Invitation, suite: string): string {
  if ('booksId' in asked) return 'its books in Fiscora'
  if ('workplaceId' in asked) return 'Crewden, where your colleagues and your own papers are'
  if ('formsOf' in asked) return 'see their forms and what people answered'
  return 'level' in asked
    ? `work together in Sharewick, as ${levels[asked.level]}`
    : `work together in ${asked.app ? capitalize(asked.app) : suite}, as ${roles[asked.role]}`
}
