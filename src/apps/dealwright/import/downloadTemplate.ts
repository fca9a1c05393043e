/*
 * Builds a two-row CSV for an entity, with the labels of its import fields above sample values,
 * and saves it. Labels and values are mapped from the same list, so they stay in line when a field
 * is added.
 */
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { writeCsv } from '#lib/csv.ts'
import { addDays, utcToday } from '#lib/day.ts'
import { fieldsOf, type ImportEntity } from './importFields.ts'

/**
 * The sample activity names the same deal title as the sample deal.
 */
const samples = (entity: ImportEntity): Record<string, string> => ({
  name: 'Ines Sample',
  email: 'ines@example.com',
  phone: '+1-555-0123',
  company: 'Example Mills',
  companyName: 'Example Mills',
  title: entity === 'deals' ? 'Enterprise Deal' : 'Follow-up Call',
  value: '50000',
  currency: 'USD',
  contactName: 'Otto Sample',
  contactEmail: 'otto@example.com',
  priority: 'high',
  notes: 'Interested in enterprise plan',
  type: 'call',
  deal: 'Enterprise Deal',
  description: 'Discuss pricing',
  scheduledAt: utcToday(),
  stage: 'Qualification',
  expectedCloseDate: addDays(utcToday(), 30),
})

/** A file with the right columns and one row that shows how they are filled. */
export function downloadImportTemplate(entity: ImportEntity): void {
  const fields = fieldsOf[entity]
  const sample = samples(entity)
  // A field without a sample, such as the owner, gets an empty cell.
  const text = writeCsv(
    [fields.map(({ label }) => label), fields.map(({ key }) => sample[key] ?? '')],
    { byteOrderMark: true },
  )
  saveTextFile(`dealwright-${entity}-template.csv`, text)
}
