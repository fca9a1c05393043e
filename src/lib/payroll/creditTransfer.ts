import { exactSum, roundTo } from '../number.ts'
import { escapeHtml } from '../text.ts'
import type { BankFile, BankFileCompany, BankFileEmployee } from './bankFiles.ts'
import { readBankCode, readIban } from './iban.ts'
import { oneLine } from './plainText.ts'

type Content = string | Element[]
type Element = [name: string, content: Content, attributes?: string]

const write = ([name, content, attributes = '']: Element): string =>
  `<${name}${attributes}>${typeof content === 'string' ? content : content.map(write).join('')}</${name}>`

/** Text as XML takes it: control characters and what is no character can't even be written as references. */
const words = (text: string, most: number) =>
  escapeHtml([...oneLine(text).replace(/[\p{Cc}\ufffe\uffff]/gu, ' ')].slice(0, most).join(''))

const amountText = (amount: number) => roundTo(amount, 2).toFixed(2)

interface Account {
  iban?: string | null
  number?: string | null
  routing?: string | null
  bic?: string | null
}

/** An account and its bank. An IBAN names the bank too; any other account needs the bank's own code. */
function accountParts({ iban, number, routing, bic }: Account, clearingCode = '') {
  const valid = readIban(iban)
  const code = readBankCode(clearingCode, routing)
  const bank: Element =
    bic && /^[A-Z]{6}[A-Z2-9][A-NP-Z0-9]([A-Z0-9]{3})?$/.test(bic.trim())
      ? ['BIC', bic.trim()]
      : valid || !code
        ? ['Othr', [['Id', 'NOTPROVIDED']]]
        : [
            'ClrSysMmbId',
            [
              ['ClrSysId', [['Cd', clearingCode]]],
              ['MmbId', code],
            ],
          ]
  const account: Element = valid
    ? ['IBAN', valid]
    : ['Othr', [['Id', words((number ?? '').replace(/\s/g, ''), 34)]]]
  return {
    account: [['Id', [account]]] satisfies Element[],
    agent: [['FinInstnId', [bank]]] satisfies Element[],
  }
}

/** An ISO 20022 credit transfer, pain.001.001.03, with one payment for each employee. */
export function writeCreditTransfer(
  company: BankFileCompany,
  employees: readonly BankFileEmployee[],
  now: Date,
): BankFile {
  const message = `FISCORA-${now.getTime()}`
  const total = roundTo(exactSum(employees.map(({ net_pay }) => net_pay)), 2)
  const name: Element = ['Nm', words(company.company_name, 70)]
  const sums: Element[] = [
    ['NbOfTxs', String(employees.length)],
    ['CtrlSum', amountText(total)],
  ]
  const payer = accountParts(
    {
      iban: company.company_iban,
      number: company.company_account,
      routing: company.company_routing,
      bic: company.company_bic,
    },
    company.clearing_code,
  )
  const payments = employees.map((employee, i): Element => {
    const { account, agent } = accountParts(
      {
        iban: employee.iban,
        number: employee.bank_account,
        routing: employee.bank_routing,
      },
      company.clearing_code,
    )
    // At most 35 signs, of which the number keeps payments apart.
    const place = `-${i}`
    const reference = employee.employee_id.replaceAll('-', '').slice(0, 35 - place.length) + place
    return [
      'CdtTrfTxInf',
      [
        ['PmtId', [['EndToEndId', words(reference, 35)]]],
        ['Amt', [['InstdAmt', amountText(employee.net_pay), ` Ccy="${company.currency}"`]]],
        // The IBAN names the bank, and the rules for euro payments take no "not provided" beside it.
        ...(readIban(employee.iban) ? [] : [['CdtrAgt', agent] satisfies Element]),
        ['Cdtr', [['Nm', words(employee.employee_name, 70)]]],
        ['CdtrAcct', account],
        ['RmtInf', [['Ustrd', `Salary ${company.period_start}-${company.period_end}`]]],
      ],
    ]
  })
  const document: Element = [
    'Document',
    [
      [
        'CstmrCdtTrfInitn',
        [
          [
            'GrpHdr',
            [['MsgId', message], ['CreDtTm', now.toISOString()], ...sums, ['InitgPty', [name]]],
          ],
          [
            'PmtInf',
            [
              ['PmtInfId', `${message}-1`],
              ['PmtMtd', 'TRF'],
              ...sums,
              ['ReqdExctnDt', company.payment_date],
              ['Dbtr', [name]],
              ['DbtrAcct', payer.account],
              ['DbtrAgt', payer.agent],
              ...payments,
            ],
          ],
        ],
      ],
    ],
    ' xmlns="urn:iso:std:iso:20022:tech:xsd:pain.001.001.03"',
  ]
  return {
    content: `<?xml version="1.0" encoding="UTF-8"?>\n${write(document)}`,
    total,
    count: employees.length,
  }
}
