/*
 * Describes outside people and firms that work for the company, with their kind of contract and
 * how to reach them.
 */
import { HardDriveUpload } from 'lucide-react'
import { choice, defineModule, email, flag, long, money, text } from '../records/module.ts'

/**
 * The hourly rate is optional, which leaves room for fixed prices and retainers. Contractors
 * aren't linked to an employee, so people is empty.
 */
export default defineModule({
  table: 'crewden_contractor_management',
  noun: 'contractor',
  icon: HardDriveUpload,
  hint: 'People and firms from outside. Whoever is paid in a pay run is an employee.',
  right: 'pay',
  people: [],
  messages: { added: 'Contractor added', refused: 'Failed to add' },
  fields: [
    text('contractor_name', { required: true }),
    text('company_name'),
    choice('contractor_type', 'individual agency company'),
    choice('contractor_category', 'general technical creative legal'),
    choice('contract_type', 'fixed_price hourly retainer'),
    money('hourly_rate'),
    email('email'),
    text('phone'),
    text('department'),
    flag('nda_signed', { label: 'Has signed an NDA' }),
    long('notes'),
  ],
})
