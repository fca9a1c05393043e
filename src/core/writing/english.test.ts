import { expect, it } from 'vitest'
import { englishFindings } from '#lib/writing/englishFindings.ts'
import { applyAllFixes, placeFindings } from '#lib/writing/issues.ts'
import { lintInItsDialect } from './lintInItsDialect.ts'

async function mend(text: string) {
  const lints = await lintInItsDialect({ text, isSurelyEnglish: false, isThorough: false })
  if (!lints) return undefined
  return applyAllFixes(text, placeFindings(text, englishFindings(text, lints, 'medium')))
}

const quiet = (text: string) => [text, text]

it.each([
  ['We recieve alot of mail.', 'We receive a lot of mail.'],
  ['Their are three founders.', 'There are three founders.'],
  ['You should of signed teh the the form.', 'You should have signed the the form.'],
  ['🎉 He go to the office , every day.', '🎉 He goes to the office, every day.'],
  [
    'The numbers was wrong, and I think its fine.',
    "The numbers were wrong, and I think it's fine.",
  ],
  ["I don't know weather it will rain.", "I don't know whether it will rain."],
  ["He don't know weather.", "He doesn't know whether."],
  ['We meet on monday in paris.', 'We meet on Monday in Paris.'],
  quiet('Priya Raman joined Acme Robotics GmbH as CFO. Tomasz Wójcik and Mei-Ling Chen stay.'),
  quiet('The organisation’s new programme is grey. We analysed the behaviour of customers.'),
  quiet('On 3 March 2026 the board approved 12,500 options at €0.42 each; see notes.pdf.'),
  quiet(
    'Highlights\n- Signed two customers\n- Opened our office in Rotterdam\n\nKind regards,\nAnn',
  ),
  quiet('The agreement between Northwind Ltd and Fjord & Sons A/S ends on 29 February 2028.'),
  quiet('We took its very best idea, and none of the figures was wrong in this weather.'),
])(
  'mends %s',
  async (text, mended) => {
    expect(await mend(text)).toBe(mended)
  },
  60_000,
)

it.each([
  'Das ist ein deutscher Satz mit vielen Wörtern.',
  'Hola, me llamo Juan y vivo en Madrid.',
  'Il contratto è pronto per la firma.',
  'Договор готов к подписанию.',
])(
  'leaves another language alone: %s',
  async (text) => {
    expect(await mend(text)).toBeUndefined()
  },
  60_000,
)
