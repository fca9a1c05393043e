import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'
import { connect } from '#core/data/client.ts'
import { parseExtractionBlocks } from '#lib/notes/extractionBlocks.ts'
import { openTestBackend, type TestBackend } from '../../../../../tests/ground/backend.ts'
import type { SafeInstrument } from '../../records/safes.ts'
import { buildBatchReportRows, formatBatchReport } from './batchReport.ts'
import { draftCorrections } from './corrections.ts'
import { normaliseDocumentResponse } from './documentDraft.ts'
import { instrumentValueMatcher } from './matchInstrumentType.ts'
import { normaliseSafeInstrument, normaliseSafeResponse } from './normaliseSafe.ts'
import { readPastedTerms } from './pastedTerms.ts'
import { safeFieldSpecs, safeFieldsOf } from './safeDraft.ts'
import { saveRecords } from './saveDrafts.ts'
import { normaliseBulkTermsPatch } from './sharedTerms.ts'
import { summariseBatchExtraction } from './summariseBatch.ts'
import { validateDocumentDraft, validateSafeDraft } from './validateDrafts.ts'

vi.mock('#core/ui/toast.tsx', () => ({ toast: { success: vi.fn(), error: vi.fn() } }))

const matcher = instrumentValueMatcher('us')
const cap = { valuation_cap: 8_000_000 }
const both = { pre_money_valuation: 1, post_money_valuation: 2 }

it.each([
  [
    'stated surely',
    { ...cap, cap_type: 'Pre_Money', field_confidence: { cap_type: 'high' } },
    'pre_money',
    'ai_explicit',
    false,
    'high',
  ],
  [
    'stated unsurely',
    { ...cap, cap_type: 'pre_money', field_confidence: { cap_type: 'medium' } },
    'pre_money',
    'ai_explicit',
    true,
    'medium',
  ],
  [
    'told by the form',
    { ...cap, ...both, instrument_type: 'safe_pre_money' },
    'pre_money',
    'instrument_type',
    true,
    'medium',
  ],
  [
    'told by a valuation',
    { ...cap, pre_money_valuation: 1 },
    'pre_money',
    'valuation_field',
    true,
    'medium',
  ],
  [
    'told by nothing',
    { ...cap, ...both, instrument_type: 'note' },
    'post_money',
    'default',
    true,
    'low',
  ],
  ['without a cap', { cap_type: 'pre_money' }, 'post_money', 'default', false, undefined],
])('knows a cap type that is %s', (_, answer, type, reason, inferred, confidence) => {
  const draft = normaliseSafeInstrument(answer, matcher)
  expect([draft.cap_type, draft.cap_type_reason, draft.cap_type_inferred]).toEqual([
    type,
    reason,
    inferred,
  ])
  expect(draft.field_confidence.cap_type).toBe(confidence)
})

it.each([
  ['us', 'Convertible Promissory Note', 'convertible_note'],
  ['uk_eu', 'Convertible Promissory Note', 'convertible_loan_note'],
  ['uk_eu', 'Advance Subscription Agreement', 'asa'],
  ['india', 'iSAFE note', 'isafe'],
  ['us', 'safe_post_money', 'safe'],
  ['us', '', ''],
] as const)('in %s, takes "%s" as %s', (region, text, type) => {
  expect(instrumentValueMatcher(region)(text)).toBe(type)
})

const instrument = {
  instrument_type: 'Convertible note',
  investor_name: 'Ada Lind',
  investment_amount: '300,000',
  currency: 'eur',
  discount_percent: 20,
  qualified_financing_threshold: 2_000_000,
  field_confidence: { discount_percent: 'low' },
}
const draftOf = (answer: object, existing: Partial<SafeInstrument>[] = []) =>
  normaliseSafeResponse({ instruments: [answer] }, 'ada.pdf', matcher, existing as SafeInstrument[])
    .safeDrafts[0]!

it('notices an instrument that the company has', () => {
  const known = { investor_name: 'Ada  LIND', investor_email: null, investment_amount: 300_000 }
  expect(draftOf(instrument, [known])).toMatchObject({ isDuplicate: true, selected: false })
  expect(draftOf(instrument, [{ ...known, investment_amount: 1 }]).isDuplicate).toBe(false)
})

it('remembers what people changed, and why', () => {
  const draft = draftOf(instrument)
  const changed = { ...draft, discount_percent: '15', interest_rate: '6', investment_amount: '3e5' }
  const corrections = draftCorrections(
    safeFieldSpecs,
    safeFieldsOf({ ...changed, is_mfn: true }),
    draft.originals,
    draft.field_confidence,
  )
  expect(corrections).toEqual([
    {
      field: 'discount_percent',
      before: 20,
      after: 15,
      ai_confidence: 'low',
      reason: 'low_confidence',
    },
    { field: 'interest_rate', before: null, after: 6, reason: 'missing' },
    { field: 'is_mfn', before: null, after: true, reason: 'missing' },
  ])
})

describe('checked drafts', () => {
  const round = normaliseDocumentResponse(
    {
      records: [
        { round_name: 'Seed', raised_amount: '1,000,000', valuation_cap: 5e6, currency: 'USD' },
      ],
    },
    'funding_round',
    'sheet.pdf',
  ).docDrafts[0]!

  it('say what is wrong', () => {
    const wrong = {
      ...draftOf(instrument),
      pre_money_valuation: '8e6',
      post_money_valuation: '7e6',
    }
    expect(validateSafeDraft(wrong).fieldErrors).toEqual({
      post_money_valuation: 'Post-money cannot be less than pre-money',
    })
    const unnamed = { ...round, record: { ...round.record, round_name: ' ' } }
    expect(validateDocumentDraft(unnamed, 'c')).toEqual({
      ok: false,
      fieldErrors: { _: 'Missing required fields', round_name: 'Round is required' },
    })
    expect(validateDocumentDraft(round, 'c', 'sheet.pdf', 'EUR').ok).toBe(false)
  })

  describe('when saved', () => {
    let backend: TestBackend
    let companyId: string
    beforeAll(async () => {
      backend = await openTestBackend()
      const ann = await backend.user('ann')
      companyId = await backend.company(ann, await backend.workspace(ann))
      connect(ann.client)
    })
    afterAll(() => backend.close())

    it('become rows with their history, and a failure leaves the others alone', async () => {
      const log = vi.spyOn(console, 'error').mockImplementation(() => {})
      const note = { ...draftOf(instrument), discount_percent: '15' }
      const refused = { ...draftOf(instrument), id: 'refused', instrument_type: 'No Such' }
      const { saved, failures } = await saveRecords({
        safes: [refused, note],
        documents: [round],
        companyId,
        companyCurrency: 'USD',
        actor: { name: 'Ann' },
        onProgress: () => {},
      })
      expect([...saved]).toEqual([note.id, round.id])
      expect([...failures.keys()]).toEqual(['refused'])
      expect(log).toHaveBeenCalledOnce()
      log.mockRestore()

      const { data: safe } = await backend.service.from('sharewick_safes').select().single()
      expect(safe).toMatchObject({
        instrument_type: 'note',
        instrument_subtype: 'convertible_note',
        principal_amount: 300_000,
        currency: 'EUR',
        discount_percent: 15,
        cap_type: 'post_money',
      })
      expect(safe?.notes).toMatch(/^Currency: EUR\nSource: ada.pdf\n\n/)
      expect(parseExtractionBlocks(safe?.notes).blocks[0]).toMatchObject({
        provenance: { source_file: 'ada.pdf' },
        extracted: { discount_percent: 15, investment_amount: 300_000 },
        overrides: [{ field: 'discount_percent', before: 20, by: 'Ann' }],
      })
      const { data: stored } = await backend.service
        .from('sharewick_funding_rounds')
        .select()
        .single()
      expect(stored).toMatchObject({ name: 'Seed', raised_amount: 1_000_000, status: 'draft' })
      expect(stored?.notes).toMatch(/^Round type: convertible\n/)
    })
  })
})

it('reports on a batch', () => {
  const counts = { files: 2, safes: 3, documents: 1, duplicates: 1, failures: 0, warnings: 2 }
  expect(summariseBatchExtraction(counts)).toEqual({
    level: 'success',
    message:
      'Extracted 3 SAFE/notes + 1 document record from 2 files. 1 flagged as possible duplicate. 2 warnings surfaced.',
  })
  const draft = { ...draftOf(instrument), investment_amount: '' }
  const rows = buildBatchReportRows([draft], new Map([[draft.id, validateSafeDraft(draft)]]))
  expect(formatBatchReport(rows).split('\n')).toEqual([
    'Batch extraction report — 1 document',
    '',
    '▸ ada.pdf',
    '  Instruments: 1',
    '  Core fields populated: 2 / 5 (40%)',
    '  AI confidence: 0 high · 0 medium · 1 low (of 1 fields)',
    '  Missing fields: Investment, Valuation cap, Issue date',
    '  Validation errors (1):',
    '    • Ada Lind',
    '        - Investment: Investment amount is required',
    '',
  ])
})

it('takes typed terms as they are meant', () => {
  expect(
    readPastedTerms('Investor: Ada\nAmount: 250,000\nMFN: no\nType: SAFE', matcher),
  ).toMatchObject({
    terms: {
      investor_name: 'Ada',
      investment_amount: '250000',
      is_mfn: false,
      instrument_type: 'safe',
    },
    unread: [],
  })
  expect(
    readPastedTerms(
      'Investor: Ada\nCap: $8M pre-money\nAmount: 250k\nDate: soon\nThanks!',
      matcher,
    ),
  ).toMatchObject({
    terms: { valuation_cap: '8000000', cap_type: 'pre_money', investment_amount: '250000' },
    unread: ['Date: soon', 'Thanks!'],
  })
  expect(readPastedTerms('Dear Ada, thank you.', matcher)).toBeUndefined()
  expect(
    normaliseBulkTermsPatch({
      is_mfn: false,
      currency: ' ',
      issue_date: '03/04/2027',
      valuation_cap: '9,000',
    }),
  ).toEqual({ is_mfn: false, valuation_cap: '9000' })
})
