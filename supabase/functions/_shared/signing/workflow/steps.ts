/*
 * Carries out the steps of a workflow on one agreement. Each function in `steps` gets the run, the
 * step's settings and, in a repeated step, one signer; it returns an outcome that lets the run go
 * on, pause, branch or continue with a changed list of steps. A step that pauses is called twice:
 * first it says what it waits for, and once `run.woken` is set it says how things go on. Texts
 * with placeholders pass through `filled`, people are looked up by `member`, and writes to the
 * agreement's own row go through `change`.
 */
import { isEmail } from '#lib/email.ts'
import { readTypedNumber } from '#lib/numericText.ts'
import { readFilled, readObject } from '#lib/read.ts'
import { fillVariables } from '#lib/signing/fillVariables.ts'
import { isSignerDone } from '#lib/signing/signers.ts'
import type { StepType, WorkflowStep } from '#lib/signing/workflowSteps.ts'
import { figureOf } from '#lib/tables/numberText.ts'
import { plural } from '#lib/text.ts'
import { asService } from '../../clients.ts'
import { databaseRefusal } from '../../databaseRefusal.ts'
import { dataOf } from '../../dataOf.ts'
import { type FunctionHost, requiredEnv } from '../../host.ts'
import { countLetter } from '../../mail/countLetter.ts'
import { letter } from '../../mail/letter.ts'
import { replyToOf } from '../../mail/replyToOf.ts'
import { outgoingFetch } from '../../outgoing/outgoingFetch.ts'
import type { Outcome } from '../../steps/runSteps.ts'
import { readBranding, senderOf } from '../branding.ts'
import { sendAgreement } from '../sendAgreement.ts'
import type { Run } from './readRun.ts'

export interface WorkflowOutcome extends Outcome<WorkflowStep> {
  /** The name of the way that a condition takes. */
  branch?: string
  /**
   * The id of the member who is asked, returned together with `waitsFor: 'approval'`.
   */
  approverId?: string
  /** What the approver is asked. */
  question?: string
}

interface Context {
  host: FunctionHost
  run: Run
  config: Record<string, string>
  /** The signer for whom a repeated step runs. */
  signer?: Run['signers'][number]
}

/**
 * Lengths are in milliseconds, because they are added to `Date.now()`.
 */
const day = 24 * 3_600_000
const hours: Record<string, number> = { hours: 3_600_000, days: day, weeks: 7 * day }

/** How long a step waits, from an amount such as "3" and a unit. */
function duration({ amount = '1', unit = 'days' }: Record<string, string>): number {
  const count = Number(amount)
  // Written as `!(count > 0)` so that NaN is refused too, along with zero and negatives. The limit
  // of 1000 applies to the amount, whatever its unit.
  if (!(count > 0) || count > 1000) throw new Error('Say how long it waits.')
  // A unit that isn't in the table counts as days; 3 weeks give 3 × 7 × 24 hours.
  return count * (hours[unit] ?? day)
}

/**
 * Splits at commas, semicolons and line breaks, and drops the parts that hold nothing.
 */
const list = (text = '') => text.split(/[,;\n]/).flatMap((part) => readFilled(part) ?? [])

/** A setting with the agreement's own values in it. */
function filled({ run, signer, config }: Context, name: string): string {
  const { document, company, owner } = run
  const until = document.expires_at?.slice(0, 10) ?? ''
  // A missing setting gives an empty text, so callers can put their own fallback behind `||`.
  // Outside a repeated step, the two signer values become lists of all signers, joined by commas.
  return fillVariables(config[name] ?? '', {
    document_name: document.title,
    status: document.status,
    company,
    sender: owner?.name ?? company,
    expiry_date: until,
    signer_name: signer?.name ?? run.signers.map((one) => one.name).join(', '),
    signer_email: signer?.email ?? run.signers.map((one) => one.email).join(', '),
  }).trim()
}

/** A member, by address; the agreement's owner without one. */
function member(context: Context, name: string) {
  const { run, config } = context
  // Both sides are lowercased, so the spelling of an address may differ in case. An empty setting
  // means the owner.
  const email = readFilled(config[name])?.toLowerCase() ?? 'owner'
  const found =
    email === 'owner' ? run.owner : run.members.find((one) => one.email.toLowerCase() === email)
  // Also reached when the owner is asked for and the run has none.
  if (!found) throw new Error(`${email} is no longer an editor of this workspace.`)
  return found
}

/** A colleague's workflow does no more to an agreement that is still to be signed than the colleague may. */
function requireOwn({ run }: Context): void {
  // Once the agreement is completed, declined or voided, any run passes; before that, only one
  // that acts for the owner.
  if (run.actsForOwner || ['completed', 'declined', 'voided'].includes(run.document.status)) return
  throw new Error(
    `This agreement belongs to ${run.owner?.name ?? 'someone who has left'}. Only a workflow of theirs, or of an admin, does this with it.`,
  )
}

/**
 * Writes to the row of the run's agreement only. `run.document` in memory keeps its old values, so
 * code after this call must not expect to find the new ones there.
 */
async function change({ host, run }: Context, values: object): Promise<void> {
  const { error } = await asService(host)
    .from('inkseal_documents')
    .update(values)
    .eq('id', run.document.id)
  if (error) throw databaseRefusal(error)
}

/**
 * An amount that somebody typed, in whatever notation: "25,000", "25.000 €", "25 000". Three figures behind a single
 * mark are thousands, as no usual currency has three decimals. One that can't be read decides nothing.
 */
export function amountOf(text: string): number {
  const figure = figureOf(text)
  // One to three figures that don't start with 0, a single mark, then exactly three figures:
  // “25.000” becomes 25000. “0.500” starts with 0 and “1.234,50” has two marks, so both go to the
  // general reader, which knows decimals.
  const isThousands = figure && /^[1-9]\d{0,2}[.,]\d{3}$/.test(figure.body)
  const { number } = isThousands
    ? { number: (figure.negative ? '-' : '') + figure.body.replace(/\D/g, '') }
    : readTypedNumber(text, 'en', { decimals: true, negative: true })
  if (!number) throw new Error(`“${text}” can’t be read as a number, so this can’t be decided.`)
  return Number(number)
}

/** What was typed into the fields of a label, wherever in the agreement they stand. */
const valuesOf = ({ fields }: Run, label: string): string[] =>
  fields.flatMap((field) =>
    field.label?.trim().toLowerCase() === label.trim().toLowerCase() ? [field.value ?? ''] : [],
  )

/** Whether what a condition looks at is as it says; among several fields of one label, whether one of them is. */
function holds(context: Context): boolean {
  const { run, config } = context
  const { document, signers } = run
  const { field = 'status', comparison = 'is', name = '' } = config
  // What is wanted and what is found are both trimmed and lowercased, so “Order ” equals “order”.
  const wanted = filled(context, 'value').toLowerCase()
  const values: Record<string, string[]> = {
    status: [document.status],
    type: [document.document_type ?? ''],
    priority: [document.priority ?? ''],
    title: [document.title],
    tag: document.tags,
    signer: signers.map(({ email }) => email),
    field: valuesOf(run, name),
  }
  // A `field` that isn't in the table finds nothing: “is” then fails and “is not” holds.
  const found = (values[field] ?? []).map((value) => value.trim().toLowerCase())
  switch (comparison) {
    case 'contains':
      return found.some((value) => value.includes(wanted))
    case 'is not':
      // Holds only if none of the values is the wanted one. For an agreement with the tags “a” and
      // “b”, “is not a” is false.
      return !found.includes(wanted)
    case 'is more than':
      // Empty values are passed over instead of being read as amounts. `some` stops at the first
      // match, so a value that can't be read throws only if no earlier one has matched; the step
      // then fails rather than taking a branch.
      return found.some((value) => value && amountOf(value) > amountOf(wanted))
    case 'is less than':
      return found.some((value) => value && amountOf(value) < amountOf(wanted))
    default:
      return found.includes(wanted)
  }
}

/** What each kind of step does. Throws the reason when it can't. */
export const steps: Record<
  StepType,
  (context: Context, step: WorkflowStep) => Promise<WorkflowOutcome>
> = {
  async send(context) {
    requireOwn(context)
    const { host, run } = context
    const { status } = run.document
    if (!['draft', 'sent', 'pending', 'in_progress'].includes(status)) {
      throw new Error(`It can't be sent any more: it is ${status}.`)
    }
    const { success, signers_notified, error } = await sendAgreement(host, run.document.id)
    if (!success) throw new Error(error)
    return { output: `Mailed to ${signers_notified}` }
  },

  async approve(context) {
    const { host, run } = context
    // The second call, after the answer. A refusal is a failure with an empty text, which the
    // runner still counts as one, because it compares with undefined. Returning here also keeps
    // the approver from being notified a second time.
    if (run.woken) return run.woken === 'refused' ? { failure: '' } : {}
    const approver = member(context, 'approver')
    dataOf(
      await asService(host)
        .from('inkseal_notifications')
        .insert({
          workspace_id: run.workspace_id,
          user_id: approver.id,
          document_id: run.document.id,
          type: 'assigned',
          title: 'Your approval is needed',
          description: filled(context, 'question') || `For “${run.workflow}”`,
          document_name: run.document.title,
        }),
    )
    // There is no `until`, so time alone doesn't end this pause.
    return {
      waitsFor: 'approval',
      approverId: approver.id,
      question: filled(context, 'question') || undefined,
      output: `Waits for ${approver.name}`,
    }
  },

  async notify(context) {
    const { host, run } = context
    const to = member(context, 'to')
    dataOf(
      await asService(host)
        .from('inkseal_notifications')
        .insert({
          workspace_id: run.workspace_id,
          user_id: to.id,
          document_id: run.document.id,
          type: 'info',
          title: filled(context, 'title') || run.workflow,
          description: filled(context, 'message') || null,
          document_name: run.document.title,
        }),
    )
    return { output: `Told ${to.name}` }
  },

  async email(context) {
    const { host, run, signer, config } = context
    const branding = await readBranding(host, run.workspace_id)
    // In a repeated step “signer” is the one signer of that copy; elsewhere it means all of them,
    // like “signers”. Any word other than these and “owner” is taken as an address.
    const to = list(config.to || 'owner').flatMap((word) => {
      if (word === 'signer' && signer) return [signer.email]
      if (word === 'signers' || word === 'signer') return run.signers.map(({ email }) => email)
      return [word === 'owner' ? (run.owner?.email ?? '') : word]
    })
    // All addresses are checked before the first letter goes out, so one wrong address stops the
    // whole step. An empty one, as a missing owner leaves it, is reported as nobody being left.
    const wrong = to.find((address) => !isEmail(address))
    if (to.length === 0 || wrong !== undefined) {
      throw new Error(wrong ? `“${wrong}” is no e-mail address.` : 'Nobody is left to write to.')
    }
    // The set gives one letter to an address that is listed twice, such as an owner who also
    // signs.
    for (const address of new Set(to)) {
      // Several signers get a letter each, with their own name in it.
      const own = run.signers.find(({ email }) => email === address)
      const forThem = own ? { ...context, signer: own } : context
      const isMember = run.members.some(({ email }) => email === address)
      if (!isMember) {
        // Only letters to people outside `run.members` are counted. This comes before the sending,
        // so a letter whose counting throws is not sent.
        await countLetter(host, {
          ...{ to: address, senderId: run.owner?.id, workspaceId: run.workspace_id },
          about: `agreement ${run.document.id}`,
        })
      }
      // Filled-in values may hold line breaks, and a subject is a single line, so each run of
      // white space in it becomes one space. Only members get the button, as it leads into the
      // app.
      const isSent = await host.sendMail({
        ...letter({
          from: await senderOf(host, run.workspace_id),
          to: address,
          subject: (filled(forThem, 'subject') || run.document.title).replace(/\s+/g, ' '),
          heading: filled(forThem, 'subject') || run.document.title,
          paragraphs: [filled(forThem, 'message') || `About “${run.document.title}”.`],
          ...(isMember && {
            button: {
              label: 'Open the agreement',
              link: `${requiredEnv(host, 'PAGE_URL')}/inkseal/documents/${run.document.id}`,
            },
          }),
          look: branding?.look,
        }),
        ...(await replyToOf(host, run.owner?.id)),
      })
      if (!isSent) throw new Error('No mail server is set up.')
    }
    return { output: `Mailed to ${[...new Set(to)].join(', ')}` }
  },

  async create_document({ host, run, config }) {
    const db = asService(host)
    // From before templates were known by their ids.
    if (!/^[\da-f-]{36}$/.test(config.template ?? '')) {
      throw new Error('Choose the template of this step anew: it no longer exists.')
    }
    const { data, error } = await db.rpc('inkseal_draft_from_template', {
      p_run_id: run.id,
      p_template_id: config.template ?? '',
    })
    if (error) throw databaseRefusal(error)
    return { output: `Created “${data}” as a draft` }
  },

  async update_status(context) {
    requireOwn(context)
    const { host, run, config } = context
    if (config.status === 'voided') {
      // An expired agreement can still be withdrawn, though `send` no longer takes it.
      if (!['draft', 'sent', 'pending', 'in_progress', 'expired'].includes(run.document.status)) {
        throw new Error(`It can't be withdrawn: it is ${run.document.status}.`)
      }
      await change(context, { status: 'voided', voided_at: new Date().toISOString() })
      return { output: 'Withdrawn' }
    }
    // Every status other than “voided” is about reminders: “reminders paused” stops them for all
    // signers of the agreement, and anything else turns them on.
    const isPaused = config.status === 'reminders paused'
    dataOf(
      await asService(host)
        .from('inkseal_signers')
        .update({ reminders_paused: isPaused })
        .eq('document_id', run.document.id),
    )
    return { output: isPaused ? 'Reminders paused' : 'Reminders on' }
  },

  async archive({ host, run }) {
    dataOf(
      await asService(host).rpc('inkseal_archive', {
        p_document_id: run.document.id,
      }),
    )
    return { output: 'Moved to the folder “Archive”' }
  },

  async tag(context) {
    const added = list(filled(context, 'tags'))
    // The column is written as a whole, so the present tags have to go in again. Tags “a, b” with
    // “b, c” added give “a, b, c”.
    await change(context, { tags: [...new Set([...context.run.document.tags, ...added])] })
    return { output: added.join(', ') }
  },

  async condition(context, step) {
    const [yes = 'Yes', no = 'No'] = (step.conditionBranches ?? []).map(({ label }) => label)
    // Without a `way`, the runner's `follow` takes “yes”.
    if (holds(context)) return { branch: yes }
    const { field, name = '', otherwise = 'end' } = context.config
    // Infinity passes over all the steps that are left, so the run ends as completed. With “2”,
    // the next two steps are passed over and the third is taken. This counts only where the step
    // holds no “yes” steps of its own.
    const skip = otherwise === 'end' ? Number.POSITIVE_INFINITY : Number(otherwise)
    // A label that no field carries gives an empty list and so counts as empty too, like one whose
    // fields are all blank.
    const isEmpty = field === 'field' && !valuesOf(context.run, name).some(Boolean)
    // A label with a typing mistake would go unnoticed otherwise.
    const output = isEmpty ? `No field “${name}” is filled in` : undefined
    return { branch: no, way: 'no', skip, output }
  },

  async wait({ run, config }) {
    const { event = 'completed', otherwise } = config
    // The two checks of `woken` belong to the second call and must come first; otherwise a step
    // whose time has run out would start to wait again.
    if (run.woken === 'time' && otherwise !== 'continue') {
      throw new Error('It did not happen in time.')
    }
    if (run.woken) return run.woken === 'time' ? { output: 'It did not happen in time' } : {}
    // On the first call the awaited status may be there already, so the run goes on instead of
    // pausing for it.
    if (run.document.status === event) return { output: 'It had happened already' }
    // The settings are spread last, so their own amount replaces the 30; with neither amount nor
    // unit it waits 30 days.
    return { waitsFor: event, until: new Date(Date.now() + duration({ amount: '30', ...config })) }
  },

  async delay({ run, config }) {
    if (run.woken) return { output: 'The time has passed' }
    return { until: new Date(Date.now() + duration(config)) }
  },

  // From here on, this run has the next step once for each signer.
  async loop({ run, config }, step) {
    // `indexOf` compares by identity, so `step` has to be the very object that stands in
    // `run.steps`.
    const index = run.steps.indexOf(step)
    const repeated = run.steps[index + 1]
    if (!repeated) throw new Error('No step follows that could be repeated.')
    if (['approve', 'wait', 'delay', 'loop', 'condition'].includes(repeated.type)) {
      throw new Error(`“${repeated.label}” can’t be repeated, as it waits or branches.`)
    }
    const { signers: which = 'all' } = config
    // “who have signed” keeps the signers who are done; any other value except “all” keeps those
    // who aren't.
    const signers = run.signers.filter(
      (signer) => which === 'all' || isSignerDone(signer) === (which === 'who have signed'),
    )
    // The runner finds steps by id, so each copy needs one of its own: `mail` for the signers `a`
    // and `b` becomes `mail a` and `mail b`.
    const copies = signers.map(({ id }) => ({
      ...repeated,
      id: `${repeated.id} ${id}`,
      signerId: id,
    }))
    // The copies take the place of the repeated step: loop, mail, tag becomes loop, mail a, mail
    // b, tag. If no signer matches, the repeated step drops out and the run goes on with the one
    // behind it.
    return {
      output: `For ${plural(signers.length, 'signer')}`,
      steps: [...run.steps.slice(0, index + 1), ...copies, ...run.steps.slice(index + 2)],
    }
  },

  async webhook(context) {
    const { host, run, signer } = context
    const { id, title, status, document_type } = run.document
    // The signer is in the body only when the step is repeated for each signer.
    const { status: answer } = await outgoingFetch(host, filled(context, 'url'), {
      method: 'POST',
      headers: { 'content-type': 'application/json', 'user-agent': 'Sharewick-Workflows' },
      body: JSON.stringify({
        workflow: run.workflow,
        event: run.event,
        agreement: { id, title, status, document_type },
        ...(signer && { signer: { name: signer.name, email: signer.email } }),
      }),
      timeLimit: 10_000,
      sizeLimit: 100_000,
    })
    // Anything outside 200 to 299 fails the step, a redirect that comes back as the answer
    // included.
    if (answer < 200 || answer > 299) throw new Error(`The address answered ${answer}.`)
    return { output: `The address answered ${answer}` }
  },

  async assign_team(context) {
    requireOwn(context)
    // `member` throws for an address outside the run's members, so the agreement can't pass to
    // somebody else. An empty setting gives the present owner, which changes nothing.
    const { id, name } = member(context, 'member')
    await change(context, { owner_id: id })
    return { output: `Now ${name}’s` }
  },

  async transform(context) {
    const name = readFilled(context.config.name)
    if (!name) throw new Error('Name the value that is to be written.')
    const value = filled(context, 'value')
    const stored = readObject(context.run.document.custom_fields)
    // The whole object is written back, so the stored values are spread in first, or they would be
    // lost. A value of the same name is replaced.
    await change(context, { custom_fields: { ...stored, [name]: value } })
    return { output: `${name}: ${value}` }
  },
}
