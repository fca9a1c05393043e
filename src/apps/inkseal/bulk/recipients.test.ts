import { expect, it } from 'vitest'
import { agreementFor } from './agreementFor.ts'
import { addRecipients, readRecipients } from './recipients.ts'

it('reads who gets an agreement, and tells whom it leaves out', () => {
  const { recipients, left } = readRecipients(
    [
      'Full Name,E-mail,Department',
      '"Marsh, Ada",ada@example.com,"Law, ""Tax"""',
      'Tom Reed,tom.example.com,Lab',
      '"Roe, Jane","jane@example,com",',
      'Uma Lind,uma@example.com,',
    ].join('\r\n'),
  )
  expect(recipients).toMatchObject([
    { name: 'Marsh, Ada', email: 'ada@example.com', customFields: { department: 'Law, "Tax"' } },
    { name: 'Uma Lind', status: 'pending' },
  ])
  expect(recipients[1]).not.toHaveProperty('customFields')
  expect(left).toEqual(['Tom Reed, tom.example.com, Lab', 'Roe, Jane, jane@example,com'])
  expect(readRecipients('Name,Email').recipients).toEqual([])
})

it('replaces the rows of those who are in a corrected list', () => {
  const [old, corrected] = ['Ada Marsch', 'Ada Marsh'].map(
    (name) => readRecipients(`Name,Email\n${name},ADA@example.com\nTom,tom@example.com`).recipients,
  )
  const list = addRecipients(old!.slice(0, 1), corrected!)
  expect(list.map(({ name }) => name)).toEqual(['Ada Marsh', 'Tom'])
})

it('gives each role of a template its own signer, the company after the recipient', () => {
  const template = {
    id: 't',
    name: 'Contract',
    file_url: 'x',
    file_name: 'x',
    file_size: 1,
    page_count: 1,
    signer_roles: ['Company', 'Employee'],
    fields_config: [
      { label: 'For the company', signer_index: 0 },
      { label: 'Salary', signer_index: 1 },
      { label: 'Nobody’s', signer_index: -1 },
    ],
  }
  const [ada] = readRecipients('Name,Email,Salary\nAda,ada@example.com,"50,000"').recipients
  const { signers } = agreementFor(template, ada!, {
    message: '',
    roles: { recipient: 1, others: { 0: { name: 'Boss', email: 'boss@example.com' } } },
  })
  const labels = signers.map(({ name, fields }) => [name, ...fields.map(({ label }) => label)])
  expect(labels).toEqual([
    ['Ada', 'Salary', 'Nobody’s'],
    ['Boss', 'For the company'],
  ])
  expect(signers[0]?.fields[0]).toMatchObject({ default_value: '50,000' })
})
