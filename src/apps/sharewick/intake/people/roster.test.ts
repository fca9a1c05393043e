/*
 * These tests follow a list of shareholders from pasted text, a spreadsheet or a document to the
 * rows of a preview, and from there into the database. The first groups work in memory: text
 * becomes a table, the table becomes preview rows, and those are matched with known holders,
 * checked and compared. The last group writes through the wizard's and the paste dialog's commit
 * functions to one test backend. Its three tests share a company and must run in their order,
 * since the later ones count on the holders that the first one leaves behind.
 */
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'
import { connect } from '#core/data/client.ts'
import { toast } from '#core/ui/toast.tsx'
import { settleConventions } from '#lib/tables/conventions.ts'
import { readTableFile } from '#lib/tables/readTableFile.ts'
import { openTestBackend, type TestBackend } from '../../../../../tests/ground/backend.ts'
import { workTime } from '../../../../../tests/ground/workTime.ts'
import type { ShareClass } from '../../records/shareClasses.ts'
import type { Shareholder } from '../../records/shareholders.ts'
import { guessStakeholderType } from '../stakeholderTypes.ts'
import { commitPasteRows } from './commitPasteRows.ts'
import { commitWizardRows } from './commitWizardRows.ts'
import { findNewClasses } from './newClasses.ts'
import {
  buildPreviewRowsFromExtraction,
  buildPreviewRowsFromMapping,
  diffRowWithShareholder,
  findDuplicates,
  matchHolders,
  type RosterPreviewRow,
  validatePreviewRow,
} from './previewRows.ts'
import { formatImportSummary, parseImportAmount, parseRosterPaste } from './rosterPaste.ts'
import { parsePastedTable, pastedSource, spreadsheetSource } from './rosterSource.ts'

/**
 * The ids follow the position: Common is c0 and Series A Preferred is c1, which is what the
 * expected share_class_id values below refer to.
 */
const classes = ['Common', 'Series A Preferred'].map(
  (name, i) => ({ id: `c${i}`, name, archived_at: null }) as ShareClass,
)
/**
 * Holders sit in class c0 with no shares unless a test says otherwise. That matters for matching,
 * which looks at the class as well as the name.
 */
const holder = (values: Partial<Shareholder>) =>
  ({
    type: 'vc',
    shares: 0,
    email: null,
    share_class_id: 'c0',
    invested_amount: null,
    archived_at: null,
    ...values,
  }) as Shareholder

/** A pasted list, as far as the preview. */
function previewOf(text: string, shareholders: Shareholder[] = []) {
  // Rows that name no class fall to c0 here, the same class that holder() gives, so a bare name
  // can match a known holder.
  const table = parsePastedTable(text)
  if (!table) throw new Error('Nothing pasted')
  return matchHolders(buildPreviewRowsFromMapping(pastedSource(table), classes, 'c0'), shareholders)
}

/**
 * Stands for a batch without repeated names or addresses, so that validation reports on the row
 * alone.
 */
const none = { names: new Set<string>(), emails: new Set<string>() }
/**
 * Starts from a row that has a name and one share, then overrides single fields. The errors found
 * are thus due to the overrides.
 */
const check = (row: Partial<RosterPreviewRow>) => {
  const base = previewOf('Ada Lind')[0]
  if (!base) throw new Error('No row')
  return validatePreviewRow({ ...base, shares: '1', ...row }, none)
}

describe('a pasted table', () => {
  // Without a separator even the first line counts as a holder, so "Name" makes a third row. In
  // "Name;;Shares" the empty cell keeps the line from being a header, so it is counted among the 2
  // rows. In "a,b;c" comma and semicolon occur once each and the comma wins, which leaves the
  // cells "a" and "b;c".
  it.each([
    ['bare names', 'Name\nAda\r\nBo', ['Name'], 3],
    ['two columns without a header', 'Lind, Ada\nBerg, Bo', ['Name', 'Notes'], 2],
    ['an address in the first line', 'Ada, ada@x.io, 5', ['Name', 'Email', 'Notes'], 1],
    ['a header', 'Name\tEmail\tShares\nAda\t\t5\n\t\t\n', ['Name', 'Email', 'Shares'], 1],
    ['a first line with a gap', 'Name;;Shares\nAda;x;5', ['Name', 'Email', 'Notes'], 2],
    ['a tie of marks', 'a,b;c', ['Name', 'Notes'], 1],
  ])('of %s has its columns', (_, text, headers, count) => {
    const table = parsePastedTable(text)
    expect([table?.headers, table?.rows.length]).toEqual([headers, count])
  })

  // The header of the first list begins without a tab, so there is no common margin and the tab
  // before Bo means an empty number. In the second list both lines begin with a tab, so that one
  // is cut off.
  it('keeps empty first cells and marks within quotes, and leaves a margin out', () => {
    const read = (text: string) => parsePastedTable(text)?.rows.map((row) => Object.values(row))
    expect(read('Nr\tName\tShares\n1\tAda\t5\n\tBo\t7')).toEqual([
      ['1', 'Ada', '5'],
      ['', 'Bo', '7'],
    ])
    expect(read('\tName\tShares\n\tAda\t5')).toEqual([['Ada', '5']])
    expect(read('Name,Shares\n"Lind, Ada","4,000,000"')).toEqual([['Lind, Ada', '4,000,000']])
  })

  // A header with nothing below it counts as nothing pasted, just as blank text does.
  it('without rows is none', () => {
    expect([' \n ', 'Name,Email'].map(parsePastedTable)).toEqual([undefined, undefined])
  })
})

describe('the preview', () => {
  it.each([
    ['Investor', 'angel'],
    ['Lead investor (fund)', 'vc'],
    ['Founder and investor', 'founder'],
    ['', 'founder'],
  ])('takes “%s” for a holder of type %s', (label, type) => {
    expect(previewOf(`Name,Type,Shares\nAda,${label},5`)).toMatchObject([{ type }])
  })

  // The company's currency is passed as JPY, so the yen sign word is dropped from 100,000円, while
  // € 50 keeps its currency as "EUR 50". Validation then refuses that row rather than storing 50
  // as yen. The line 合計 is recognised as a total and left unselected.
  it('reads a Japanese list, and asks about money of another currency', () => {
    const list =
      '株主名\t株数\t出資額\n田中 ゆき\t1,200株\t100,000円\nAcme\t500\t€ 50\n合計\t1,700\t'
    const source = pastedSource(parsePastedTable(list)!)
    const built = buildPreviewRowsFromMapping(source, classes, 'c0', 'JPY')
    expect(built).toMatchObject([
      { name: '田中 ゆき', shares: '1200', invested: '100000', selected: true },
      { shares: '500', invested: 'EUR 50' },
      { selected: false },
    ])
    expect(validatePreviewRow(built[1]!, none).errors).toEqual([
      'Invested is in EUR, not in the company’s',
    ])
  })

  it('reads a list from anywhere: two name columns, a title, a total, decimal commas', () => {
    const text =
      'Cap table;;;;\nFirst name;Last name;Security;Shares;Amount paid\n' +
      'Ada;Lind;common stock;4.000.000;400,50\nBo;Berg;;1,5M;\nTotal;;;4.000.000;\n'
    const file = readTableFile(new TextEncoder().encode(text), 'list.csv')
    // The number format is settled over the cells of the whole file, so that 4.000.000 is read as
    // four million and 400,50 as 400.5.
    const conventions = settleConventions(file.sheets.flatMap(({ rows }) => rows))
    // The default class is c1 here, unlike in previewOf. Ada's "common stock" still finds c0,
    // while Bo, whose class is blank, gets c1 and is marked share_class_auto.
    const rows = buildPreviewRowsFromMapping(
      spreadsheetSource({ ...file, conventions }),
      classes,
      'c1',
    )
    expect(rows).toMatchObject([
      {
        name: 'Ada Lind',
        shares: '4000000',
        invested: '400.5',
        share_class_id: 'c0',
        share_class_auto: false,
      },
      {
        name: 'Bo Berg',
        shares: '1,5M',
        share_class_id: 'c1',
        share_class_auto: true,
        selected: true,
      },
      { name: 'Total', selected: false },
    ])
    // "1,5M" passes through the preview unchanged, so the user sees what the list said, and is
    // refused only by the check.
    expect(validatePreviewRow(rows[1]!, none).errors).toEqual(['Shares must be a number'])
  })

  // A name of 200 characters passes and one of 201 doesn't. A row can collect several errors at
  // once, one for each field at fault, and exponents such as 1e5 don't count as numbers.
  it.each([
    [{ name: 'x'.repeat(200) }, []],
    [{ name: 'x'.repeat(201) }, ['Name is too long (max 200)']],
    [{ name: ' ', email: 'ada' }, ['Name is required', 'Email is not a valid address']],
    [{ shares: '1,234,567', invested: '$1,250.50' }, []],
    [
      { shares: '-5', invested: '-1' },
      ['Shares cannot be negative', 'Invested cannot be negative'],
    ],
    [
      { shares: '1e5', invested: '1.2.3' },
      ['Shares must be a number', 'Invested must be a number'],
    ],
    [{ shares: '12.5' }, ['Shares must be a whole number']],
  ])('finds what the company’s tables would refuse: %o', (row, errors) => {
    expect(check(row).errors).toEqual(errors)
  })

  it('warns of repeated rows and of rows without figures, but not where they are skipped', () => {
    const rows = previewOf('Name,Email\nAda,a@x.io\nada ,A@x.io\nBo,')
    const duplicates = findDuplicates(rows)
    const [first, second, third] = rows
    expect(validatePreviewRow(second!, duplicates).warnings).toEqual([
      'Duplicate name in this import batch',
      'Duplicate email in this import batch',
      'No shares or invested amount provided',
    ])
    // The same row loses its warnings once its action is skip, since nothing of it would be
    // imported.
    expect(validatePreviewRow({ ...first!, rowAction: 'skip' }, duplicates).warnings).toEqual([])
    expect(validatePreviewRow(third!, duplicates).warnings).toHaveLength(1)
  })

  it('finds the holders that a list names, by person and class, and asks where it is unsure', () => {
    // Each holder tests another way to match: h1 by address, h2 by name without its legal form, h3
    // by a similar spelling, and h4 by the same name with a different address.
    const known = [
      holder({ id: 'h1', name: 'Ada Lind', email: 'ada@lind.io', shares: 500, invested_amount: 9 }),
      holder({ id: 'h2', name: 'Berg Ventures LLC', share_class_id: 'c0', shares: 7 }),
      holder({ id: 'h3', name: 'Jonathan Smith', shares: 1 }),
      holder({ id: 'h4', name: 'Cy Young', email: 'cy@old.io' }),
    ]
    // A. L. matches h1 although the name differs, because the address agrees apart from case. Berg
    // Ventures updates h2 in Common, but the same name in Series A Preferred becomes a new
    // holding. Jonathon Smith and Cy Young are created with a maybeId, which leaves the decision
    // to the user.
    const rows = previewOf(
      'Name,Email,Class,Shares\nA. L.,ADA@lind.io,,\nBerg Ventures,,Common,8\nBerg Ventures,,Series A Preferred,5\n' +
        'Jonathon Smith,,,1\nCy Young,cy@new.io,,1\nDee Dash,,,1',
      known,
    )
    expect(
      rows.map(({ rowAction, matchedId, maybeId }) => [rowAction, matchedId, maybeId]),
    ).toEqual([
      ['update', 'h1', undefined],
      ['update', 'h2', undefined],
      ['create', null, undefined],
      ['create', null, 'h3'],
      ['create', null, 'h4'],
      ['create', null, undefined],
    ])
    // What the list doesn't say stays as it is.
    expect(diffRowWithShareholder(rows[0]!, known[0], classes)).toEqual([
      { field: 'name', label: 'Name', before: 'Ada Lind', after: 'A. L.' },
      { field: 'email', label: 'Email', before: 'ada@lind.io', after: 'ADA@lind.io' },
    ])
    // The id "none" belongs to no class and shows as a dash. The shares go from 7 to 8, and the
    // name loses its LLC.
    expect(
      diffRowWithShareholder({ ...rows[1]!, share_class_id: 'none' }, known[1], classes),
    ).toMatchObject([
      { field: 'name' },
      { field: 'shares', before: '7', after: '8' },
      { field: 'share_class_id', before: 'Common', after: '—' },
    ])
  })

  it('takes the holders that a document names', () => {
    // Five entries give four rows, as the one without a name is dropped. Ada's "1,000" agrees with
    // the "1 000" of the quotation despite the other separator. Bo states no shares, so there is
    // no figure to prove and the row stays selected.
    const founders = [
      { name: ' Ada ', type: 'vc', shares: '1,000', source_snippet: 'Ada: 1 000 shares' },
      { name: '' },
      { name: 'Bo', type: 'Team', source_snippet: 'Bo, of the team' },
      // Its quotation was not found, or says another number.
      { name: 'Cy', shares: 999_999_999 },
      { name: 'Di', shares: 999_999_999, source_snippet: 'Di: 4,200,000 shares' },
    ]
    // A figure without proof doesn't remove the row. It is deselected and flagged with isUnproven,
    // so that it is imported only if the user chooses it.
    expect(buildPreviewRowsFromExtraction(founders, 'deed.pdf', 'c0')).toMatchObject([
      { name: 'Ada', type: 'vc', shares: '1000', source: 'deed.pdf', share_class_auto: true },
      { name: 'Bo', type: 'employee', shares: '', invested: '', selected: true },
      { name: 'Cy', selected: false, isUnproven: true },
      { name: 'Di', selected: false, isUnproven: true },
    ])
    // An empty label gives founder, and "Advisor (VC)" gives vc although it names two types.
    expect(
      ['', 'Co-Founder', 'Advisor (VC)', 'Employee trust', 'Principal'].map(guessStakeholderType),
    ).toEqual(['founder', 'founder', 'vc', 'employee', 'entity'])
  })

  it('checks 5,000 rows against 5,000 holders within a second', () => {
    const words = (text: string) => text.split(' ')
    const given = words(
      'Amara Bo Chidi Dolores Emre Freya Giulia Hiroshi Ines Jonas Klara Liam Mei',
    )
    const starts = words(
      'Bra Chi Dow Fen Gil Hux Jar Kep Lom Myr Nor Oak Pell Quin Ros Sand Tho Vaz',
    )
    const ends = words(
      'ston well ford quez berg moto ova ski feld mann nen dez ley hart wick ratti',
    )
    // The parts repeat with different periods, so a full name comes back after 1,872 holders. Many
    // names therefore occur two or three times, and the address is what tells those holders apart.
    const names = Array.from(
      { length: 5000 },
      (_, i) => `${given[i % 13]} ${starts[(i * 5) % 18]}${ends[Math.floor(i / 13) % 16]}`,
    )
    const known = names.map((name, i) => holder({ id: `h${i}`, name, email: `h${i}@x.io` }))
    // Some are known by their address, some are misspelt, and some are new.
    const lines = names.map(
      (name, i) => `${name}${i % 3 ? '' : 'e'}\t${i % 3 ? `h${i}@x.io` : ''}\t${i}`,
    )
    const text = ['Name\tEmail\tShares', ...lines].join('\n')
    // One round covers parsing, matching, the search for duplicates and the validation of each
    // row, which is the work a large paste causes.
    const time = () => {
      const start = workTime()
      const rows = previewOf(text, known)
      const duplicates = findDuplicates(rows)
      for (const row of rows) validatePreviewRow(row, duplicates)
      // Two of three rows carry their holder's address, which makes 3,333 sure updates. The bound
      // of 3,000 proves that the matching took place and the time isn't that of a shortcut.
      expect(rows.filter(({ rowAction }) => rowAction === 'update').length).toBeGreaterThan(3000)
      return workTime() - start
    }
    // The best of three: others share the machine that runs this.
    expect(Math.min(time(), time(), time())).toBeLessThan(1000)
  })
})

describe('the paste dialog', () => {
  // Blank text is null without an error, while an unreadable or negative amount is null with one.
  // "1.000,50" proves its own decimal comma, since both marks occur, and gives 1000.5. Brackets
  // count as a minus sign.
  it.each([
    ['', { value: null }],
    ['$1,250.50', { value: 1250.5 }],
    ['£ 12.5', { value: 12.5 }],
    ['1.000,50', { value: 1000.5 }],
    ['(500)', { value: null, error: 'negative value not allowed ("(500)")' }],
    ['-5', { value: null, error: 'negative value not allowed ("-5")' }],
    ['1.5M', { value: null, error: 'not a valid number ("1.5M")' }],
  ])('reads the amount "%s"', (text, result) => {
    expect(parseImportAmount(text)).toEqual(result)
  })

  it('knows the columns of a German list, and its total', () => {
    const { rows, errors } = parseRosterPaste('Name;Anteile;Einlage\nAda;1.000;5,50\nSumme;1.000;')
    expect(rows[0]).toMatchObject({ shares: 1000, invested_amount: 5.5 })
    expect(errors).toMatchObject([{ line: 2, reason: 'Looks like a total, not a holder' }])
  })

  it('keeps rows with small mistakes and names each', () => {
    expect(parseRosterPaste(' \n')).toEqual({
      rows: [],
      headers: [],
      errors: [{ line: 0, raw: '', reason: 'Empty input' }],
    })
    // The blank line is skipped but still counted, so the last row is number 4. Ada's invalid
    // address counts as none, which makes "ada " without an address a duplicate. 1.500 is read as
    // 1500 because the decimal mark is settled for the list as a whole.
    const { rows, errors } = parseRosterPaste(
      'Full name;E-Mail;Role;Shares\nAda;ada;Investor;1.500\n;x@x.io;;5\n\nada ;;vc;2,5',
    )
    expect(rows).toMatchObject([{ name: 'Ada', email: null, type: null, shares: 1500 }])
    expect(errors.map(({ line, reason }) => [line, reason])).toEqual([
      [1, 'Invalid email "ada"'],
      [1, 'Unknown type "investor" — falling back to inferred'],
      [2, 'Missing name'],
      [4, 'Duplicate of an earlier row in this file'],
    ])
  })

  // Counts of zero are left out, and if nothing remains the text says so instead of being empty.
  it('sums up what happened', () => {
    const counts = { created: 3, updated: 0, skippedNoChange: 0, skippedUnnamed: 0, failed: 1 }
    expect(formatImportSummary(counts)).toBe('3 added · 1 failed')
    expect(formatImportSummary({ ...counts, created: 0, failed: 0 })).toBe('no changes')
  })
})

// The company begins without holders. The first test leaves Ada and Bo, the second removes what it
// adds, and the third expects to find exactly those two.
describe('stored row by row', () => {
  let backend: TestBackend
  let companyId: string
  // Reads through the service client, apart from the connection that the imports use, and sorts by
  // name so that the tests can refer to rows by position.
  const stored = async () => {
    const { data } = await backend.service
      .from('sharewick_shareholders')
      .select()
      .eq('company_id', companyId)
      .order('name')
    return data ?? []
  }
  beforeAll(async () => {
    backend = await openTestBackend()
    const { people, workspaceId } = await backend.people()
    companyId = await backend.company(people.owner, workspaceId)
    // The commit functions take no client, so the shared connection has to be set to the owner's
    // before they run.
    connect(people.owner.client)
  })
  afterAll(() => backend.close())

  it('goes on after a row that fails, and says why it did', async () => {
    // This company has no share classes yet, so the c0 from the preview is cleared; it would point
    // to nothing.
    const rows = previewOf('Name,Shares\nAda,100\nBo,5').map((row) => ({
      ...row,
      share_class_id: '',
    }))
    // The refused row goes first and has an id of its own. The two good rows after it show that
    // the import went on, and the failures can be checked by their key.
    const refused = { ...rows[0]!, id: 'bad', shares: '99999999999999999' }
    const commit = { companyId, shareholders: [], shareClasses: [], onProgress: () => {} }
    const result = await commitWizardRows({ ...commit, rows: [refused, ...rows] })
    expect(result).toMatchObject({ created: 2, updated: 0 })
    expect([...result.failures.keys()]).toEqual(['bad'])
    expect(await stored()).toMatchObject([
      { name: 'Ada', shares: 100, notes: 'Imported from Pasted text (2 rows)' },
      { name: 'Bo' },
    ])
  })

  it('brings the classes along that a list names, and stops when told to', async () => {
    const list = 'Name;Anteile;Class\nSummand;10;Seed\nZoe;20;seed shares\nYui;5;\nSumme;35;Alle'
    const source = pastedSource(parsePastedTable(list)!)
    expect(source.mapping.shares).toBe('Anteile')
    // "Seed" and "seed shares" give one class, and "Alle" gives none because it stands in the line
    // of the total.
    const newClasses = findNewClasses([source], [])
    expect(newClasses).toMatchObject([{ name: 'Seed', class_type: 'preferred' }])
    const foreign = ['優先株式', 'Vorzugsanteile', '普通株式'].map((text) => ({
      Name: 'Ada',
      Class: text,
    }))
    expect(findNewClasses([{ ...source, rows: foreign }], []).map((row) => row.class_type)).toEqual(
      ['preferred', 'preferred', 'common'],
    )
    // Summand is a holder although the name begins like Summe, so only the last row is left
    // unselected.
    const built = buildPreviewRowsFromMapping(source, newClasses, '')
    expect(built.map(({ selected }) => selected)).toEqual([true, true, true, false])

    let written = 0
    const { failures } = await commitWizardRows({
      companyId,
      rows: built.slice(0, 3),
      shareholders: [],
      shareClasses: newClasses,
      newClasses,
      onProgress: (done) => {
        written = done
      },
      // Turns true once two rows are done. Yui, the third, is then not written but listed among
      // the failures with the reason.
      isStopped: () => written === 2,
    })
    expect([...failures]).toEqual([[built[2]!.id, 'Stopped before this row']])
    // Sorted by name, Ada and Bo of the first test come before Summand and Zoe, hence the two
    // gaps.
    const [, , first, second] = await stored()
    expect([first, second]).toMatchObject(
      ['Summand', 'Zoe'].map((name) => ({ name, share_class_id: newClasses[0]!.id })),
    )
    // Brings the company back to Ada and Bo, which the next test expects.
    for (const { id } of [first!, second!]) {
      await backend.service.from('sharewick_shareholders').delete().eq('id', id)
    }
  })

  it('merges what a list says, leaves the rest, and takes it all back on request', async () => {
    const before = await stored()
    const ada = before[0]!
    // The undo is offered as the action of the success toast, so the toast is intercepted to get
    // hold of it.
    const said = vi.spyOn(toast, 'success').mockReturnValue('')
    vi.spyOn(toast, 'dismiss').mockReturnValue()
    const { rows } = parseRosterPaste('Name,Email,Type,Shares\nAda,ada@x.io\nCy,,angel,7')
    // Ada's line ends after the address, so her type and shares are null and the stored values
    // have to survive the merge.
    const report = await commitPasteRows({
      companyId,
      rows: rows.map((row) => (row.name === 'Ada' ? { ...row, holder: ada } : row)),
      shareClassId: null,
      onProgress: () => {},
    })
    expect(report).toMatchObject({ created: 1, updated: 1, failed: 0 })
    expect(await stored()).toMatchObject([
      { name: 'Ada', email: 'ada@x.io', shares: 100, type: ada.type },
      { name: 'Bo' },
      { name: 'Cy', type: 'angel', shares: 7 },
    ])
    const [message, options] = said.mock.calls[0] ?? []
    expect(message).toBe('Import complete — 1 added · 1 merged')
    options?.action?.onClick()
    // The second click comes without waiting for the first. The outcome has to be that of a single
    // undo: two changes reverted, Ada without her address and Cy gone.
    options?.action?.onClick()
    await vi.waitFor(() => expect(said).toHaveBeenLastCalledWith('Reverted 2 changes'))
    expect((await stored()).map(({ name, email }) => [name, email])).toEqual([
      ['Ada', null],
      ['Bo', null],
    ])
  })
})
