import { describe, expect, it } from 'vitest'
import { joinNotes, separateBlocks } from './blocks.ts'
import { buildSeedGrantNotes, parseGrantLedgerBlock, writeGrantLedgerBlock } from './grantLedger.ts'
import { parseGrantTermsBlock, writeGrantTermsBlock } from './grantTerms.ts'

const terms = (json: unknown) =>
  `<!--sharewick:terms-->${typeof json === 'string' ? json : JSON.stringify(json)}<!--/sharewick:terms-->`

describe('grant notes', () => {
  it('carry text, terms and credits, and give each back as it was', () => {
    const text = 'Signed by hand.\n\n$& costs <b>5</b>'
    const withTerms = writeGrantTermsBlock(text, { terms: ['Ends <!--/sharewick:terms--> here'] })
    const notes = writeGrantLedgerBlock(withTerms, {
      schemeId: 'advisor',
      entries: [{ id: 'a', categoryId: 'sales', label: 'Deal', credits: 5, status: 'verified' }],
    })
    const { freeNotes, ledger } = parseGrantLedgerBlock(notes)
    expect(ledger?.entries).toMatchObject([{ id: 'a', credits: 5, status: 'verified' }])
    expect(parseGrantTermsBlock(freeNotes)).toEqual({
      freeNotes: text,
      terms: { v: 1, terms: ['Ends <!--/sharewick:terms--> here'] },
    })
    const { freeNotes: free, blocks } = separateBlocks(notes)
    expect([free, joinNotes(free, blocks)]).toEqual([text, notes])
  })

  it('repair what is stored, entry by entry', () => {
    const stored = {
      conditional: 'yes',
      conditions: [
        { id: 'a', label: ' Launch ', sharesPct: 140, progress: -1, status: 'odd' },
        { label: ' ' },
      ],
    }
    expect(parseGrantTermsBlock(`Text\n\n${terms(stored)}`)).toEqual({
      freeNotes: 'Text',
      terms: {
        v: 1,
        conditions: [{ id: 'a', label: 'Launch', status: 'pending', sharesPct: 100 }],
      },
    })
    const ledger = { entries: [{ categoryId: 'sales', credits: -4 }, { label: 'no category' }] }
    const notes = `<!--sharewick:ledger-->${JSON.stringify(ledger)}<!--/sharewick:ledger-->`
    expect(parseGrantLedgerBlock(notes).ledger?.entries).toMatchObject([
      { label: 'sales', credits: 0, status: 'logged', id: expect.stringMatching(/./) },
    ])
  })

  it.each([
    ['no block', 'Only text \n', 'Only text \n'],
    ['an empty block', `Text\n\n${terms({ terms: [' '] })}`, 'Text'],
    ['a torn block', `Text ${terms('{"terms":')}`, `Text ${terms('{"terms":')}`],
    ['no notes', null, ''],
  ])('have no terms in %s', (_, notes, freeNotes) => {
    expect(parseGrantTermsBlock(notes)).toEqual({ freeNotes, terms: null })
  })

  it('read what was saved last, even beside a torn block', () => {
    const torn = terms('{"terms":')
    const saved = writeGrantTermsBlock(`Text\n\n${torn}`, { terms: ['new'] })
    expect(parseGrantTermsBlock(saved)).toEqual({
      freeNotes: `Text\n\n${torn}`,
      terms: { v: 1, terms: ['new'] },
    })
  })

  it('are nothing when there is nothing to keep', () => {
    expect(writeGrantTermsBlock('  ', { conditions: [], subBudgetId: ' ' })).toBeNull()
    expect(writeGrantTermsBlock(' Text ', null)).toBe('Text')
    expect(buildSeedGrantNotes({}, '2027-03-01')).toBeNull()
  })

  it('count the dates of a sample back from today', () => {
    const entry = { categoryId: 'code', label: 'Release', credits: 10, daysAgo: 1 }
    const notes = buildSeedGrantNotes(
      { notes: 'Advisor', ledger: { schemeId: 'technical_advisor', entries: [entry] } },
      '2027-03-01',
    )
    expect(parseGrantLedgerBlock(notes)).toMatchObject({
      freeNotes: 'Advisor',
      ledger: { entries: [{ id: 'seed-ce-1', date: '2027-02-28', status: 'verified' }] },
    })
  })
})
