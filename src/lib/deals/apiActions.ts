/** What programs can ask of the CRM: for the function that does it, and for the page that explains it. */
import { z } from 'zod'
import { isOfOurTime } from '../day.ts'
import { loggedTypes, priorities } from './deal.ts'

const text = z.string().trim().max(500)
const long = z.string().max(100_000)
const amount = z.number().min(0).lt(1e15)
const id = z.guid()
const priority = z.enum(priorities)
/** Deals are in the workspace's currency; a call that means another one is refused, not misread. */
const currency = text.transform((code) => code.toUpperCase())

export const apiActions = {
  create_deal: z.object({
    title: text.min(1),
    value: amount.optional(),
    currency: currency.optional(),
    pipeline_id: id.optional(),
    stage_id: id.optional(),
    priority: priority.optional(),
    contact_name: text.optional(),
    contact_email: text.optional(),
    company_name: text.optional(),
    expected_close_date: z.iso.date().refine(isOfOurTime, 'No day of our time').optional(),
    notes: long.optional(),
  }),
  update_deal: z.object({
    deal_id: id,
    title: text.min(1).optional(),
    value: amount.optional(),
    currency: currency.optional(),
    priority: priority.optional(),
    outcome: z.enum(['open', 'won', 'lost']).optional(),
    notes: long.optional(),
  }),
  move_deal_stage: z.object({ deal_id: id, stage_id: id }),
  create_contact: z.object({
    name: text.min(1),
    email: text.optional(),
    phone: z.string().trim().max(200).optional(),
    company: text.optional(),
  }),
  log_activity: z.object({
    title: z.string().trim().min(1).max(1000),
    deal_id: id,
    type: z.enum(loggedTypes).optional(),
    description: long.optional(),
    scheduled_at: z.iso
      .datetime({ offset: true })
      .refine(isOfOurTime, 'No moment of our time')
      .optional(),
  }),
} as const
export type ApiAction = keyof typeof apiActions

interface ApiField {
  name: string
  type: 'string' | 'number' | 'uuid' | 'date' | 'datetime'
  description: string
}

interface ApiActionGuide {
  action: ApiAction
  description: string
  required: ApiField[]
  optional: ApiField[]
  example: Record<string, unknown>
}

const field = (name: string, type: ApiField['type'], description: string): ApiField => ({
  name,
  type,
  description,
})

export const apiActionReference: ApiActionGuide[] = [
  {
    action: 'create_deal',
    description: 'Create a new deal in your pipeline',
    required: [field('title', 'string', 'Deal title')],
    optional: [
      field('value', 'number', 'Deal value'),
      field('pipeline_id', 'uuid', 'Pipeline ID (defaults to first)'),
      field('stage_id', 'uuid', 'Stage ID (defaults to first stage)'),
      field('priority', 'string', 'low, medium, high, urgent'),
      field('contact_name', 'string', 'Contact name'),
      field('contact_email', 'string', 'Contact email'),
      field('company_name', 'string', 'Company name'),
      field('expected_close_date', 'date', 'ISO date'),
      field('notes', 'string', 'Deal notes'),
    ],
    example: {
      title: 'New Enterprise Deal',
      value: 50000,
      priority: 'high',
      contact_name: 'Ines Sample',
      contact_email: 'ines@example.com',
    },
  },
  {
    action: 'update_deal',
    description: 'Update fields on an existing deal',
    required: [field('deal_id', 'uuid', 'Deal ID to update')],
    optional: [
      field('title', 'string', 'New title'),
      field('value', 'number', 'New value'),
      field('priority', 'string', 'New priority'),
      field('outcome', 'string', 'open, won, lost'),
      field('notes', 'string', 'Updated notes'),
    ],
    example: { deal_id: 'deal-uuid-here', value: 75000, priority: 'urgent' },
  },
  {
    action: 'move_deal_stage',
    description: 'Move a deal to a different stage',
    required: [field('deal_id', 'uuid', 'Deal ID'), field('stage_id', 'uuid', 'Target stage ID')],
    optional: [],
    example: { deal_id: 'deal-uuid-here', stage_id: 'stage-uuid-here' },
  },
  {
    action: 'create_contact',
    description: 'Add a new contact to your workspace',
    required: [field('name', 'string', 'Contact name')],
    optional: [
      field('email', 'string', 'Email address'),
      field('phone', 'string', 'Phone number'),
      field('company', 'string', 'Company name'),
    ],
    example: { name: 'Ines Sample', email: 'ines@example.com', company: 'Example Mills' },
  },
  {
    action: 'log_activity',
    description: 'Log an activity (call, email, note) on a deal',
    required: [field('title', 'string', 'Activity title'), field('deal_id', 'uuid', 'Deal ID')],
    optional: [
      field('type', 'string', 'note, call, email, meeting, task'),
      field('description', 'string', 'Activity details'),
      field('scheduled_at', 'datetime', 'ISO datetime'),
    ],
    example: {
      title: 'Discovery call completed',
      deal_id: 'deal-uuid-here',
      type: 'call',
      description: 'Discussed requirements and pricing',
    },
  },
]
