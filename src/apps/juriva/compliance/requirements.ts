/*
 * Defines the register in which a practice writes its own requirements, and joins these to the
 * usual ones for a scan. The register and useRequirements share the same records, so what is
 * entered in the one is what the other adds.
 */
import { ListChecks } from 'lucide-react'
import { defineRegister } from '#core/registers/register.ts'
import { complianceCategories, type Requirement, usualRequirements } from '#lib/legal/compliance.ts'
import { entries } from '../records/entries.ts'

export type OwnRequirement = Requirement & { id: string }

const records = entries.of<OwnRequirement>('requirement')

export const requirementRegister = defineRegister<OwnRequirement>({
  id: 'requirement',
  noun: 'requirement',
  icon: ListChecks,
  hint: 'What your contracts must contain, beside the usual twelve.',
  records,
  fields: [
    { key: 'requirement', label: 'Requirement', required: true, isWide: true },
    {
      key: 'category',
      label: 'Category',
      kind: 'choice',
      required: true,
      initial: 'Core Terms',
      choices: complianceCategories.map((value) => ({ value, label: value })),
    },
    {
      key: 'severity',
      label: 'Severity',
      kind: 'choice',
      required: true,
      initial: 'medium',
      choices: [
        { value: 'high', label: 'High', tone: 'destructive' },
        { value: 'medium', label: 'Medium', tone: 'warning' },
        { value: 'low', label: 'Low', tone: 'primary' },
      ],
    },
    { key: 'details', label: 'Details', kind: 'long' },
    { key: 'remediation', label: 'Remediation', kind: 'long' },
  ],
})

/** What a contract is read for: the usual, and what the practice added. */
export function useRequirements(scopeId: string | undefined): Requirement[] {
  // The usual ones come first and win over an own one of the same name, which is dropped with its
  // details and severity. Names must match to the letter: another case or an extra blank makes a
  // different requirement.
  const { rows } = records.useList(scopeId)
  return [
    ...usualRequirements,
    ...rows.filter(({ requirement }) =>
      usualRequirements.every((usual) => usual.requirement !== requirement),
    ),
  ]
}
