/*
 * Declares the register of animals that people bring to work, each with its owner, kind, health
 * and temper. What it is for and the employee are required; the name and breed of the animal are
 * not.
 */
import { PawPrint } from 'lucide-react'
import { choice, defineModule, flag, long, person, text } from '../records/module.ts'

/**
 * The leash starts as required, so letting an animal go without one is a deliberate choice.
 */
export default defineModule({
  table: 'crewden_pet_policies',
  noun: 'pet',
  icon: PawPrint,
  hint: 'Animals that come to work.',
  right: 'own',
  people: ['employee_id'],
  messages: { added: 'Pet policy created', refused: 'Failed to create' },
  fields: [
    text('policy_title', { label: 'What for', required: true }),
    person('employee_id', { required: true }),
    text('pet_name'),
    text('pet_breed', { label: 'Breed' }),
    choice('policy_type', 'bring_pet emotional_support service_animal'),
    choice('category', 'dog cat bird other'),
    choice('vaccination_status', 'up_to_date due overdue'),
    choice('temperament_assessment', 'friendly calm shy unknown'),
    flag('leash_required', { label: 'On a leash', initial: true }),
    flag('microchipped'),
    flag('spayed_neutered', { label: 'Neutered' }),
    long('notes'),
  ],
})
