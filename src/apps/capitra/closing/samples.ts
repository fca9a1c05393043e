/*
 * Builds sample records for closing, legal, board, journal and expense features as one object,
 * keyed by kind of record. Some lists are derived from the usual tasks, documents and papers by
 * adding a status, a person and a date to each template; others are written out in full. Dates are
 * offsets from the current day, so the samples keep their mix of overdue and upcoming items
 * whenever they are loaded. Everything is computed once, when the module is first imported, and
 * investor papers are tied to the sample investors by looking up their names.
 */
import { addDays, localToday } from '#lib/day.ts'
import { sampleInvestors } from '../records/sampleRound.ts'
import { usualActions } from './afterClose/usualActions.ts'
import { usualCloseTasks } from './checklist/usualCloseTasks.ts'
import { usualDocuments, usualPapers } from './papers/usualPapers.ts'

/**
 * Read a single time at import, so all offsets below count from the same day. A session that runs
 * past midnight keeps the day on which the module was loaded.
 */
const today = localToday()
/**
 * Negative numbers lie in the past and positive ones ahead: day(-6) is six days before today,
 * day(10) ten days after it. Sample dates should go through this helper, because a fixed date
 * would drift out of step with the statuses beside it, such as a finished milestone or a pending
 * filing.
 */
const day = (days: number) => addDays(today, days)
/**
 * Finds the id by exact name, so the papers below follow whatever ids the sample investors have.
 * Renaming an investor there without changing the name here breaks the link silently: the lookup
 * then yields an empty string, which keeps the field a string but matches no intended investor. If
 * two investors shared a name, the first would be taken.
 */
const idOf = (name: string) => sampleInvestors.find((row) => row.name === name)?.id ?? ''

/**
 * Turns positional values into an expense record, with the day offset ending up as `date`. The
 * first three arguments and the status are all plain strings, so the compiler won't notice if two
 * of them are swapped. The patent assignments, for example, pass 6_200, 'paid' and -24, and become
 * a paid expense dated 24 days ago. Without the last argument the record still has a `notes` key,
 * holding undefined.
 */
const expense = (
  category: string,
  description: string,
  vendor: string,
  amount: number,
  status: string,
  days: number,
  notes?: string,
) => ({ category, description, vendor, amount, status, date: day(days), notes })

/**
 * The first argument is stored under the key `requirement`, and the day offset becomes `deadline`:
 * 30 gives a deadline thirty days ahead, -20 one that passed twenty days ago. Unlike the notes of
 * an expense, the details can't be left out. Here too, neighbouring strings such as jurisdiction,
 * status and owner are told apart by position alone.
 */
const requirement = (
  name: string,
  jurisdiction: string,
  status: string,
  owner: string,
  days: number,
  details: string,
) => ({ requirement: name, jurisdiction, status, owner, deadline: day(days), details })

/**
 * Keys name the kind of record, as with `risk`, which risks.ts also passes to companyEntries.
 * Derived lists depend on template order: close tasks 0 and 1 are done, 2 and 3 in progress, the
 * rest open, with due dates at -8, -2, 4, 10 days and so on. Document statuses repeat after five
 * entries. The three investors have received all papers, the first three and the first one.
 * Entities carry fixed ids because parentId refers to them, chaining entity-3 to entity-2 to
 * entity-1. Agenda tuples are unpacked by position, so their column order must match the
 * destructuring.
 */
export default {
  close_task: usualCloseTasks.map((task, i) => ({
    ...task,
    status: i < 2 ? 'done' : i < 4 ? 'in_progress' : 'open',
    assignee: ['Mira', 'Emil', 'Sample & Partners'][i % 3],
    dueDate: day(i * 6 - 8),
  })),
  closing_document: usualDocuments.map((document, i) => ({
    ...document,
    status: ['review', 'drafting', 'signed', 'signed', 'not_started'][i % 5],
    assignee: 'Sample & Partners',
    dueDate: day(i * 5 + 3),
  })),
  investor_papers: [
    {
      investorId: idOf('Lena Sample'),
      entityType: 'company',
      items: usualPapers.map((name, i) => ({ id: `p${i}`, name, received: true })),
    },
    {
      investorId: idOf('Ines Sample'),
      entityType: 'fund',
      items: usualPapers.map((name, i) => ({ id: `p${i}`, name, received: i < 3 })),
    },
    {
      investorId: idOf('Theo Sample'),
      entityType: 'family_trust',
      items: usualPapers.map((name, i) => ({ id: `p${i}`, name, received: i < 1 })),
      flags: ['The register names another owner than the bank does.'],
    },
  ],
  closing_condition: [
    {
      condition: 'Two customers confirm their contracts',
      category: 'commercial',
      status: 'in_progress',
      responsibleParty: 'Mira',
      targetDate: day(10),
    },
    {
      condition: 'Inventions are assigned to the company',
      category: 'legal',
      status: 'satisfied',
      responsibleParty: 'Sample & Partners',
      targetDate: day(-4),
    },
    {
      condition: 'Audited accounts of last year',
      category: 'financial',
      status: 'open',
      responsibleParty: 'Emil',
      targetDate: day(25),
    },
  ],
  workstream: [
    {
      name: 'Legal documents',
      owner: 'Emil',
      status: 'in_progress',
      tasks: [
        {
          id: 't1',
          task: 'Comments on the purchase agreement',
          assignee: 'Emil',
          dueDate: day(-6),
          status: 'complete',
        },
        {
          id: 't2',
          task: 'Settle the list of protective provisions',
          assignee: 'Mira',
          dueDate: day(4),
          status: 'in_progress',
        },
        {
          id: 't3',
          task: 'Signatures of the seed investors',
          assignee: 'Emil',
          dueDate: day(18),
          status: 'not_started',
        },
      ],
    },
    {
      name: 'Diligence',
      owner: 'Mira',
      status: 'blocked',
      tasks: [
        { id: 't1', task: 'Customer calls', assignee: 'Mira', status: 'complete' },
        { id: 't2', task: 'Accounts of last year', assignee: 'Emil', status: 'blocked' },
      ],
      blockers: ['The auditor needs a week longer.'],
    },
  ],
  close_milestone: [
    { name: 'Term sheet signed', targetDate: day(-9), isDone: true, description: 'With the lead.' },
    {
      name: 'Diligence done',
      targetDate: day(14),
      isDone: false,
      description: 'No request is open.',
    },
    { name: 'Documents signed', targetDate: day(40), isDone: false, description: 'By everyone.' },
    { name: 'Money received', targetDate: day(56), isDone: false, description: 'The last wire.' },
  ],
  post_close_action: usualActions,
  board_agenda_item: [
    [1, 1, 'Opening and last minutes', 'Amira Sample', 5, 'info', 'confirmed'],
    [1, 2, 'Figures of the quarter', 'Amira Sample', 25, 'update', 'confirmed'],
    [1, 3, 'Terms of the round', 'Bruno Sample', 30, 'discussion', 'draft'],
    [1, 4, 'Vote on the option pool', 'Edda Sample', 10, 'vote', 'presenter_pending'],
    [2, 1, 'Terms of the round', 'Amira Sample', 40, 'discussion', 'confirmed'],
    [2, 2, 'Vote on the round', 'Edda Sample', 10, 'vote', 'confirmed'],
    [3, 1, 'Appointment of the chair', 'Bruno Sample', 10, 'vote', 'confirmed'],
    [3, 2, 'Bank accounts', 'Amira Sample', 15, 'info', 'confirmed'],
  ].map(([meeting, order, title, presenter, duration, type, status]) => ({
    meetingId: `board-meeting-${meeting}`,
    order,
    title,
    presenter,
    duration,
    type,
    status,
    preReadDoc: title === 'Figures of the quarter' ? title : undefined,
    notes: status === 'draft' ? 'Bring the comparison of the three term sheets.' : undefined,
  })),
  board_preparation: [
    {
      meetingId: 'board-meeting-1',
      title: 'Send the papers to all directors',
      category: 'governance',
      priority: 'high',
      status: 'pending',
      owner: 'Mira',
      dueDate: day(9),
    },
    {
      meetingId: 'board-meeting-1',
      title: 'Close the books of the quarter',
      category: 'financial',
      priority: 'critical',
      status: 'in_review',
      owner: 'Emil',
      dueDate: day(-1),
    },
  ],
  entity: [
    {
      id: 'entity-1',
      name: 'Example Instruments Inc.',
      type: 'Corporation',
      jurisdiction: 'Delaware',
    },
    {
      id: 'entity-2',
      name: 'Example Instruments GmbH',
      type: 'Limited company',
      jurisdiction: 'Germany',
      ownership: '100 %',
      parentId: 'entity-1',
    },
    {
      id: 'entity-3',
      name: 'Example Service Oy',
      type: 'Limited company',
      jurisdiction: 'Finland',
      ownership: '80 %',
      parentId: 'entity-2',
    },
  ],
  legal_item: [
    {
      name: 'Assign the founders’ early patents',
      type: 'IP',
      status: 'in_progress',
      assignedTo: 'Sample & Partners',
      dueDate: day(9),
      priority: 'high',
    },
    {
      name: 'Renew the trademark',
      type: 'IP',
      status: 'pending',
      assignedTo: 'Emil',
      dueDate: day(70),
      priority: 'low',
    },
  ],
  requirement: [
    requirement(
      'Notice of the securities offering',
      'United States',
      'pending',
      'Sample & Partners',
      30,
      'Within fifteen days of the first sale.',
    ),
    requirement(
      'Register of beneficial owners',
      'Germany',
      'done',
      'Emil',
      -20,
      'To be changed again after the round.',
    ),
  ],
  jurisdiction: [
    {
      jurisdiction: 'United States',
      flag: '🇺🇸',
      keyRequirement: 'Notice of the offering',
      filings: 4,
      completed: 2,
      risk: 'medium',
    },
    {
      jurisdiction: 'Germany',
      flag: '🇩🇪',
      keyRequirement: 'Commercial register',
      filings: 3,
      completed: 3,
      risk: 'low',
    },
  ],
  risk: [
    {
      title: 'The lead waits for its own fund to close',
      category: 'investor',
      likelihood: 'medium',
      impact: 'critical',
      status: 'mitigating',
      owner: 'Mira',
      mitigation: 'Keep the second term sheet alive until their money is there.',
    },
    {
      title: 'Our largest customer is a quarter of revenue',
      category: 'market',
      likelihood: 'low',
      impact: 'high',
      status: 'open',
      owner: 'Emil',
      mitigation: 'Two contracts of the same size are being signed.',
    },
    {
      title: 'No head of sales until summer',
      category: 'team',
      likelihood: 'high',
      impact: 'medium',
      status: 'accepted',
    },
  ],
  expense: [
    expense(
      'legal',
      'Term sheet and purchase agreement',
      'Sample & Partners',
      38_500,
      'approved',
      -6,
    ),
    expense('legal', 'Patent assignments', 'Sample & Partners', 6_200, 'paid', -24),
    expense('travel', 'Partner meetings in two cities', 'Example Rail', 1_840, 'paid', -15),
    expense('platforms', 'Data for the market study', 'Invented Insights', 3_000, 'paid', -40),
    expense(
      'marketing',
      'Film for the announcement',
      'Placeholder Pictures',
      7_500,
      'pending',
      -2,
      'An estimate.',
    ),
  ],
  expense_budget: [
    { category: 'legal', budget: 60_000 },
    { category: 'travel', budget: 1_500 },
    { category: 'marketing', budget: 10_000 },
  ],
  journal: [
    {
      title: 'The first term sheet is here',
      date: day(-1),
      mood: 'great',
      energy: 'high',
      content:
        'Ravi called before he sent it.\nWe went for a walk and didn’t talk about it for an hour.',
      tags: ['term_sheet', 'win'],
      investorMentions: ['Ravi Sample'],
      isMilestone: true,
    },
    {
      title: 'A no after three meetings',
      date: day(-13),
      mood: 'tough',
      energy: 'low',
      content:
        'They liked us and passed. The reason is the size of their fund, and I should have asked that first.',
      tags: ['rejection', 'insight'],
      isMilestone: false,
    },
  ],
}
