import { zipSync } from 'fflate'
import { expect, it } from 'vitest'
import {
  applyCompanyReview,
  missingCompanyFields,
  reviewCompanyExtraction,
} from './companyReview.ts'
import { readExtractionResult } from './extractionResult.ts'
import { readPastedResult } from './pastedResult.ts'
import { documentBody } from './readFile.ts'

const form = {
  name: 'Northwind',
  authorized_shares: '0',
  par_value: '',
  jurisdiction: '',
  incorporation_date: '2024-02-29',
}

it('never puts a document over what a person typed, unless told to', () => {
  const result = readExtractionResult({
    doc_kind: 'articles',
    company: {
      name: 'Northwind Inc.',
      authorized_shares: '10,000,000',
      par_value: 0,
      jurisdiction: ' Delaware ',
    },
    grant: 'unreadable',
  })
  expect(result.company).toMatchObject({ authorized_shares: 10_000_000, jurisdiction: 'Delaware' })
  expect(result.grant).toBeUndefined()

  const review = reviewCompanyExtraction(result, form)!
  expect(review.actions).toMatchObject({
    name: 'keep',
    jurisdiction: 'fill_empty',
    par_value: 'keep',
  })
  const typedSince = { ...form, jurisdiction: 'Texas' }
  expect(applyCompanyReview(review, typedSince)).toEqual({})
  const chosen = { ...review, actions: { ...review.actions, name: 'replace' as const } }
  expect(applyCompanyReview(chosen, form)).toEqual({
    name: 'Northwind Inc.',
    jurisdiction: 'Delaware',
  })
})

it('says which company fields are missing, and when a document has none of them', () => {
  expect(missingCompanyFields(form)).toEqual(['Authorized shares', 'Par value', 'Jurisdiction'])
  expect(
    reviewCompanyExtraction(readExtractionResult({ company: { name: ' ' } }), form),
  ).toBeUndefined()
})

it('reads pasted values without an AI, for whichever form asks', () => {
  const text = 'Name: Zoe Marin\nShares: 5,000\nPassport number: P-4471\nCliff: 12'
  expect(readPastedResult(text)).toMatchObject({
    shareholder: { name: 'Zoe Marin', id_number: 'P-4471' },
    grant: { recipient_name: 'Zoe Marin', shares_granted: 5000, cliff_months: 12 },
    shares_held: 5000,
  })
  expect(readPastedResult('Grant 50,000 options to Zoe')).toBeUndefined()
})

it('refuses a small document that would unpack into a huge one', async () => {
  const words = new Uint8Array(31 * 1024 * 1024).fill(65)
  words.set(new TextEncoder().encode('<w>'))
  const file = new File([zipSync({ 'word/document.xml': words })], 'Terms.docx')
  expect(file.size).toBeLessThan(100_000)
  await expect(documentBody(file)).rejects.toThrow('Terms.docx is too large to be read.')
})
