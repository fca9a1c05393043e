/*
 * Describes the things the company owns, from purchase to retirement, and how one is drawn as a
 * card. The holder in assigned_to links the assigns setting, the card and the assigned status.
 */
import { Laptop } from 'lucide-react'
import { choice, defineModule, money, text } from '../records/module.ts'

/**
 * Assigned has neither a verb nor a from list. Repair and retirement don't accept it as a source,
 * so an asset in use must become available first.
 */
export default defineModule({
  table: 'crewden_assets',
  noun: 'asset',
  icon: Laptop,
  hint: 'What the company owns and who has it. What is lent for a while is lent equipment.',
  right: 'held',
  people: ['assigned_to'],
  messages: { added: 'Asset added', refused: 'Failed to add asset' },
  fields: [
    text('asset_tag', { required: true }),
    text('name', { required: true }),
    choice('category', 'equipment laptop phone monitor furniture software tool other'),
    text('brand'),
    text('model'),
    text('serial_number'),
    money('purchase_cost'),
    choice('condition', 'new good fair poor'),
    text('location'),
  ],
  assigns: 'assigned_to',
  statuses: {
    available: { verb: 'Make available', from: ['in_repair'] },
    assigned: {},
    in_repair: { verb: 'Send to repair', from: ['available'] },
    retired: { verb: 'Retire', from: ['available', 'in_repair'] },
  },
  card: {
    title: ({ name }) => name,
    marks: ({ asset_tag }) => [{ text: asset_tag, tone: 'outline' }],
    under: ({ assigned_to }, { who }) => [who(assigned_to, 'Unassigned')],
    badges: ['condition'],
    // A model shows up only together with a brand. The cost is compared with null so that a price
    // of 0 still appears as money.
    facts: ({ brand, model, location, purchase_cost }, { money }) => [
      brand && [brand, model].filter(Boolean).join(' '),
      location && `📍 ${location}`,
      purchase_cost === null ? '—' : money(purchase_cost),
    ],
  },
})
