/*
 * Declares jobs for the workshop or an outside firm. An open order can be completed directly or
 * started first, and it can be cancelled until it is completed.
 */
import { Hammer } from 'lucide-react'
import { choice, decimal, defineModule, long, money, text } from '../records/module.ts'

/**
 * requested_by and assigned_to are free text, so a firm can be named as well as a colleague, and
 * the people list stays empty. Neither completed nor cancelled has a step leading out.
 */
export default defineModule({
  table: 'crewden_work_orders',
  noun: 'work order',
  icon: Hammer,
  hint: 'Jobs for the workshop or a firm from outside.',
  right: 'hr',
  people: [],
  messages: { added: 'Work order created', refused: 'Failed to create' },
  fields: [
    text('order_title', { required: true }),
    choice('order_type', 'maintenance installation repair inspection'),
    choice('order_category', 'corrective preventive emergency project'),
    choice('priority', 'low medium high urgent', { initial: 'medium' }),
    long('order_description'),
    text('requested_by'),
    text('assigned_to'),
    text('location'),
    text('building'),
    text('asset_name'),
    decimal('estimated_hours'),
    money('estimated_cost'),
  ],
  statuses: {
    open: {},
    in_progress: { verb: 'Start', from: ['open'] },
    completed: { verb: 'Complete', from: ['open', 'in_progress'] },
    cancelled: { verb: 'Cancel', from: ['open', 'in_progress'] },
  },
})
