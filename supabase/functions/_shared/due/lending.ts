import { isEmail } from '#lib/email.ts'
import { readObject, readText } from '#lib/read.ts'
import { capitalize } from '#lib/text.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { type FunctionHost, requiredEnv } from '../host.ts'
import { countLetter } from '../mail/countLetter.ts'
import { letter } from '../mail/letter.ts'
import type { DueHandlers } from './handlers.ts'

const applicationColumns =
  'id, workspace_id, legal_name, trade_name, loan_type, requested_amount, currency, status, contact_email, contact_name, assignee_id'

interface Application {
  legal_name: string | null
  trade_name: string | null
  loan_type: string
  requested_amount: number | null
  currency: string
}

const companyOf = ({ legal_name, trade_name }: Application) =>
  legal_name || trade_name || 'A company'

const requestOf = ({ loan_type, requested_amount, currency }: Application) =>
  `${capitalize(loan_type.replaceAll('_', ' '))}, ${new Intl.NumberFormat('en', { style: 'currency', currency: currency || 'USD' }).format(requested_amount ?? 0)}`

const loanLink = (host: FunctionHost, id: string) =>
  `${requiredEnv(host, 'PAGE_URL')}/fiscora?loan=${id}`

async function nameOf(host: FunctionHost, userId: unknown): Promise<string> {
  const data = dataOf(
    await asService(host)
      .from('profiles')
      .select('display_name, email')
      .eq('user_id', String(userId))
      .maybeSingle(),
  )
  return data?.display_name || data?.email || 'A reviewer'
}

const count = (
  host: FunctionHost,
  to: string,
  senderId: string,
  { id, status, workspace_id }: { id: string; status: string; workspace_id: string },
) => countLetter(host, { to, senderId, workspaceId: workspace_id, about: `loan ${id} ${status}` })

/** Tells someone that an application is theirs to review, unless it has gone on to someone else. */
async function tellReviewer(payload: unknown, host: FunctionHost): Promise<void> {
  const { application_id, assignee_id, assigner_id } = readObject(payload)
  const db = asService(host)
  const loan = dataOf(
    await db
      .from('ledgra_loan_applications')
      .select(applicationColumns)
      .eq('id', String(application_id))
      .maybeSingle(),
  )
  if (loan?.assignee_id !== assignee_id || !loan) return
  const reviewer = await db.auth.admin.getUserById(String(assignee_id))
  if (reviewer.error && reviewer.error.code !== 'user_not_found') throw reviewer.error
  const to = reviewer.data.user?.email
  if (!to) return
  await count(host, to, String(assigner_id), loan)
  const company = companyOf(loan)
  await host.sendMail(
    letter({
      from: 'Fiscora',
      to,
      subject: `Loan application of ${company}`,
      heading: `Please review the application of ${company}`,
      paragraphs: [
        `${await nameOf(host, assigner_id)} chose you as its reviewer.`,
        requestOf(loan),
      ],
      button: { label: 'Open the application', link: loanLink(host, loan.id) },
    }),
  )
}

const news: Record<string, string> = {
  under_review: 'is being reviewed',
  additional_info: 'needs more information',
  approved: 'was approved',
  rejected: 'was declined',
}

/** Tells the application's contact person what was decided. */
async function tellApplicant(payload: unknown, host: FunctionHost): Promise<void> {
  const decision = dataOf(
    await asService(host)
      .from('ledgra_loan_decisions')
      .select(`id, to_status, notes, reviewer_id, ledgra_loan_applications (${applicationColumns})`)
      .eq('id', readText(readObject(payload).decision_id, ''))
      .maybeSingle(),
  )
  const loan = decision?.ledgra_loan_applications
  const to = loan?.contact_email?.trim()
  if (!decision || !loan || !to || !isEmail(to)) return
  await count(host, to, decision.reviewer_id ?? loan.id, loan)
  const told = `The loan application of ${companyOf(loan)} ${news[decision.to_status] ?? 'changed'}`
  await host.sendMail(
    letter({
      from: 'Fiscora',
      to,
      subject: told,
      heading: told,
      paragraphs: [
        `Hello ${loan.contact_name || 'there'},`,
        `${requestOf(loan)}.`,
        ...(decision.notes
          ? [`${await nameOf(host, decision.reviewer_id)} writes:\n${decision.notes}`]
          : []),
      ],
      button: { label: 'Open the application', link: loanLink(host, loan.id) },
    }),
  )
}

export const lendingHandlers: DueHandlers = {
  'ledgra-loan-assignment': tellReviewer,
  'ledgra-loan-decision': tellApplicant,
}
