import { counted } from '#core/ui/notation.ts'
import { localToday } from '#lib/day.ts'
import { dealLabels } from '#lib/deals/board.ts'
import {
  type Activity,
  type ActivityType,
  type Contact,
  type Deal,
  loggedTypes,
  type Outcome,
  priorities,
  type Stage,
} from '#lib/deals/deal.ts'
import { cleanCompanyName } from '#lib/deals/names.ts'
import { momentOf, pastNoonIn } from '#lib/deals/noon.ts'
import { normalizeEmail } from '#lib/email.ts'
import { currencyOfSign } from '#lib/tables/amountCurrency.ts'
import type { TableField } from '#lib/tables/fields.ts'
import type { TableRecord } from '#lib/tables/records.ts'
import { readTags } from '#lib/tagText.ts'
import { nameKey } from '#lib/text.ts'
import type { Imported, NewDeal } from '../records/dealActions.ts'
import type { activityFields, contactFields, dealFields, ImportEntity } from './importFields.ts'

interface Named {
  id: string
  name: string
}

/** What the rows of a file may speak of. */
export interface Known {
  contacts: readonly Contact[]
  deals: readonly Deal[]
  stages: readonly Stage[]
  sources: readonly Named[]
  people: readonly { userId: string; name: string; email: string }[]
  currency: string
  zone: string
  /** A stage of the pipeline for each name in the file that isn't one, or "skip". */
  stageOf: Readonly<Record<string, string>>
}

export interface ImportPlan<Values> {
  rows: Imported<Values>[]
  /** What becomes of the others, and what was guessed. */
  notes: string[]
  /** Stages that the file names and the pipeline doesn't have. */
  unknownStages?: string[]
}

type Record_<Fields extends readonly TableField[]> = TableRecord<Fields[number]>

/** What the row says, whatever else stands in the file. */
const keyOf = (entity: ImportEntity, values: object) => `${entity} ${JSON.stringify(values)}`

/** Tags or labels of one cell. Where semicolons part them, a comma belongs to one; quotes hold one together. */
const partsOf = (text = '') =>
  text.includes('"')
    ? readTags(text)
    : text.split(text.includes(';') ? ';' : ',').flatMap((part) => part.trim() || [])

const note = (count: number, noun: string, text: string) =>
  count > 0 ? [`${counted(count, noun)} ${text}`] : []

export function planContacts(
  records: readonly Record_<typeof contactFields>[],
  { contacts, zone }: Known,
): ImportPlan<Partial<Contact>> {
  const taken = new Set(contacts.map(({ email }) => normalizeEmail(email)).filter(Boolean))
  let [nameless, known] = [0, 0]
  const rows = records.flatMap(({ values }) => {
    const { firstName = '', lastName = '', tags = '' } = values
    const email = (values.email ?? '').trim()
    const name = (values.name || `${firstName} ${lastName}`).trim()
    const address = normalizeEmail(email)
    if (!name && !email) {
      nameless += 1
      return []
    }
    // Of two rows with one address, the first counts.
    if (address && taken.has(address)) {
      known += 1
      return []
    }
    if (address) taken.add(address)
    // A file is known again that was brought in before its days were read.
    const { created, ...said } = values
    return {
      key: keyOf('contacts', said),
      values: {
        name: name || email,
        email,
        phone: values.phone ?? '',
        company: cleanCompanyName(values.company ?? ''),
        tags: partsOf(tags),
        ...(created && { knownSince: pastNoonIn(zone, created) }),
      },
    }
  })
  return {
    rows,
    notes: [
      ...note(known, 'row', 'with a known address will be skipped.'),
      ...note(nameless, 'row', 'without a name or an address will be skipped.'),
    ],
  }
}

const outcomeOf = (text = ''): Outcome =>
  /won/i.test(text) ? 'won' : /lost/i.test(text) ? 'lost' : 'open'
/** In other CRMs, "Closed Won" is a stage like any other. */
const closingStage = /^(closed\W*)?(won|lost)$/i

const knownLabels = new Set(dealLabels.flatMap(({ key, label }) => [key, nameKey(label)]))

const looksOf = ({ title, companyName = '', value, currency }: NewDeal) =>
  [title, cleanCompanyName(companyName), value, currency].join('\n')

const byName = <T extends { name: string }>(items: readonly T[]) =>
  new Map(items.map((item) => [nameKey(item.name), item]))

export function planDeals(
  records: readonly Record_<typeof dealFields>[],
  known: Known,
): ImportPlan<NewDeal> {
  const { stages, currency, zone, stageOf } = known
  const [stageNames, sourceNames, people] = [
    byName(stages),
    byName(known.sources),
    byName(known.people),
  ]
  for (const person of known.people) people.set(nameKey(person.email), person)
  const unknownStages = new Map<string, string>()
  const counts = {
    skipped: 0,
    owner: 0,
    source: 0,
    outcome: 0,
    undated: 0,
    alike: 0,
    currency: 0,
    label: 0,
  }
  const here = new Set(known.deals.map(looksOf))
  const today = localToday()

  const rows = records.flatMap(({ values }) => {
    // Taken for the workspace's own, 100,000 kr would become $100,000.
    const paidIn = values.currency ? currencyOfSign(values.currency, currency) : currency
    if (!paidIn) {
      counts.currency += 1
      return []
    }
    const wanted = (values.stage ?? '').trim()
    let stage = stageNames.get(nameKey(wanted)) ?? stages[0]
    const saysOutcome = !values.outcome && closingStage.test(wanted)
    if (saysOutcome && !stageNames.has(nameKey(wanted))) {
      if (/won/i.test(wanted)) stage = stages.at(-1)
    } else if (wanted && !stageNames.has(nameKey(wanted))) {
      unknownStages.set(nameKey(wanted), wanted)
      const chosen = stageOf[nameKey(wanted)]
      if (chosen === 'skip') {
        counts.skipped += 1
        return []
      }
      stage = stages.find(({ id }) => id === chosen) ?? stage
    }
    // Without a word about it, whatever stands in the last stage was won.
    const isInLast = wanted !== '' && stages.length > 1 && stage === stages.at(-1)
    const outcome = outcomeOf(
      values.outcome || (saysOutcome ? wanted : isInLast ? 'won' : undefined),
    )
    const owner = people.get(nameKey(values.owner ?? ''))
    if (values.owner && !owner) counts.owner += 1
    const source = sourceNames.get(nameKey(values.source ?? ''))
    if (values.source && !source) counts.source += 1
    if (values.outcome && !/open|won|lost/i.test(values.outcome)) counts.outcome += 1

    const closes = values.expectedCloseDate ?? ''
    // What was won last year isn't this month's: a closed deal was closed on its closing day.
    const closed = values.closed ?? (closes && closes < today ? closes : undefined)
    if (outcome !== 'open' && !(closed && closed <= today)) counts.undated += 1
    const priority = priorities.find((each) => each === nameKey(values.priority ?? ''))
    const labels = partsOf(values.labels).map(nameKey)
    if (labels.some((each) => !knownLabels.has(each))) counts.label += 1
    const deal: NewDeal = {
      title: values.title,
      value: values.value ?? 0,
      currency: paidIn,
      stageId: stage?.id ?? '',
      companyName: values.companyName ?? '',
      contactName: values.contactName ?? '',
      contactEmail: (values.contactEmail ?? '').trim(),
      expectedCloseDate: closes,
      notes: values.notes ?? '',
      labels: dealLabels.flatMap(({ key, label }) =>
        labels.includes(key) || labels.includes(nameKey(label)) ? key : [],
      ),
      outcome,
      ...(priority && { priority }),
      ...(source && { sourceId: source.id }),
      // Without such a column, they are those of whoever brings them.
      ...(values.owner && { ownerId: owner?.userId ?? '' }),
      ...(values.created && { createdAt: pastNoonIn(zone, values.created) }),
      ...(typeof values.probability === 'number' && {
        probability: Math.round(Math.min(100, Math.max(0, values.probability))),
      }),
      ...(outcome !== 'open' && {
        probability: outcome === 'won' ? 100 : 0,
        outcomeReason: values.outcomeReason || undefined,
        closedAt: closed && closed <= today ? pastNoonIn(zone, closed) : undefined,
        closedStageId: stage?.id,
      }),
    }
    if (here.has(looksOf(deal))) counts.alike += 1
    // Files from before there were labels say the same as then, and are known again.
    const { labels: written, ...others } = values
    return { key: keyOf('deals', written ? values : others), values: deal }
  })
  return {
    rows,
    unknownStages: [...unknownStages.values()],
    notes: [
      ...note(counts.skipped, 'deal', 'will be left out by their stage.'),
      ...note(
        counts.currency,
        'deal',
        'will be left out: more than one currency is written like theirs. Name it in a column “Currency”.',
      ),
      ...note(counts.owner, 'deal', 'with an owner who isn’t a member here will belong to nobody.'),
      ...note(counts.label, 'deal', 'with a label that isn’t known here will lose it.'),
      ...note(counts.source, 'deal', 'with a source that isn’t in the settings will have none.'),
      ...note(
        counts.alike,
        'deal',
        'may be here already, with the same title, company and value. Brought in with other columns than before, they would count twice.',
      ),
      ...note(
        counts.undated,
        'deal',
        'won or lost without a closing day will count as closed today.',
      ),
      ...note(counts.outcome, 'deal', 'with an outcome other than open, won or lost will be open.'),
    ],
  }
}

export function planActivities(
  records: readonly Record_<typeof activityFields>[],
  { deals, stages, zone }: Known,
): ImportPlan<Partial<Activity>> {
  const titles = new Map<string, Deal>()
  for (const deal of deals) {
    const key = nameKey(deal.title)
    const other = titles.get(key)
    // Of several with one title, the one that is still open, and the newest of these.
    const isBetter =
      !other ||
      (other.outcome === 'open' ? 1 : 0) - (deal.outcome === 'open' ? 1 : 0) < 0 ||
      (other.outcome === deal.outcome && other.createdAt < deal.createdAt)
    if (isBetter) titles.set(key, deal)
  }
  const now = new Date().toISOString()
  // Where a file says what is done, other calls and meetings are still open.
  const saysDone = records.some(({ values }) => values.completed)
  let homeless = 0
  const stageNames = byName(stages)
  const rows = records.map(({ values }) => {
    const deal = titles.get(nameKey(values.deal ?? ''))
    if (!deal) homeless += 1
    const wanted = nameKey(values.type ?? '')
    // What the deal's history said in the file that was taken out here.
    const isMove = wanted.replace(/\W/, '_') === 'stage_change'
    const type: ActivityType = isMove
      ? 'stage_change'
      : (loggedTypes.find((each) => wanted.startsWith(each)) ?? 'task')
    const stage = isMove && stageNames.get(nameKey(values.title.replace('Moved to ', '')))
    const scheduledAt = values.scheduledAt ? momentOf(zone, values.scheduledAt) : now
    const mayBeOpen = type === 'task' || (saysDone && (type === 'call' || type === 'meeting'))
    const isOver = !mayBeOpen && scheduledAt < now
    const completedAt = values.completed
      ? [momentOf(zone, values.completed), now].sort()[0]!
      : isOver
        ? scheduledAt
        : null
    return {
      // By their days, as before times were read.
      key: keyOf('activities', {
        ...values,
        scheduledAt: values.scheduledAt?.slice(0, 10) ?? null,
        completed: values.completed?.slice(0, 10) ?? null,
      }),
      values: {
        title: values.title,
        type,
        description: values.description ?? '',
        dealId: deal?.id ?? '',
        scheduledAt,
        completedAt,
        ...(stage && { stageId: stage.id }),
      },
    }
  })
  return { rows, notes: note(homeless, 'activity', 'will belong to no deal.').map(plurals) }
}

const plurals = (text: string) => text.replace('activitys', 'activities')
