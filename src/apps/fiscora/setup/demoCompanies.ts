import type { Day } from '#lib/day.ts'
import { type DemoEntry, type DemoMonth, keepDemoBooks } from './demoBooks.ts'
import type { CompanyEntries } from './planCompany.ts'
import { defaultAnswers } from './preset.ts'

interface DemoCompany {
  key: string
  description: string
  entries: CompanyEntries
  books: (today: Day) => DemoEntry[]
}

const base = { legal_name: '', tax_id: '', fiscal_year_start: 1, invoiceTemplate: 'modern' }

/** Wages of a month: what people get, and what is held back and paid on the day after. */
function payWages({ post }: DemoMonth, gross: number, account = '6100') {
  const withheld = Math.round(gross * 0.24)
  const onTop = Math.round(gross * 0.09)
  post(26, 'Salaries', {
    [account]: gross,
    '6110': onTop,
    '2310': -(withheld + onTop),
    '1010': withheld - gross,
  })
  post(27, 'Payroll taxes paid', { '2310': withheld + onTop, '1010': -(withheld + onTop) })
}

/** A consultancy in the United States: fees billed at the month's end and paid in the next one. */
function keepConsultancy(month: DemoMonth) {
  const { at, pick, post, invoice, bill, balance } = month
  if (at === 0) post(1, 'Owner pays in', { '1010': 60_000_00, '3000': -60_000_00 })
  if (at === 0) post(3, 'Laptops and monitors', { '1500': 8_640_00, '1010': -8_640_00 })
  post(1, 'Office rent', { '6200': 3_200_00, '1010': -3_200_00 })
  post(5, 'Software subscriptions', {
    '6310': pick(418_00, 418_00, 467_50),
    '2100': -pick(418_00, 418_00, 467_50),
  })
  post(9, 'Client travel', {
    '6400': pick(1_284_60, 640_25, 2_105_90),
    '2100': -pick(1_284_60, 640_25, 2_105_90),
  })
  post(15, 'Company card paid', { '2100': -balance('2100'), '1010': balance('2100') })
  const research = pick(2_400_00, 3_150_00, 0, 1_800_00)
  if (research) {
    bill(18, pick('Marisol Vega Research', 'Penrose Data Studio'), [
      { description: 'Subcontracted research', code: '5400', price: research },
    ])
  }
  post(20, 'Bank fees', { '6800': 35_00, '1010': -35_00 })
  payWages(month, 21_500_00)
  const advice = (price: number) => ({ description: 'Consulting', code: '4100', price })
  invoice(26, 'Brightwater Foods', [advice(pick(14_800_00, 16_250_00, 13_400_00))], {
    paidAfter: 16,
  })
  invoice(27, 'Kestrel Logistics', [advice(pick(12_000_00, 13_900_00, 10_600_00, 15_100_00))], {
    paidAfter: 24,
  })
  // Someone who takes their time.
  invoice(28, 'City of Elmford', [advice(pick(8_000_00, 8_100_00, 7_400_00))], {
    days: 14,
    paidAfter: pick(30, 45, 75),
  })
  invoice(28, pick('Halden Instruments', 'Orchard Row Clinics', 'Halden Instruments'), [
    { description: 'Project work', code: '4110', price: pick(9_500_00, 6_200_00, 12_750_00) },
  ])
  post(28, 'Depreciation', { '6700': 240_00, '1590': -240_00 })
  if (at % 3 === 2) post(28, 'Distribution to the owner', { '3100': 9_000_00, '1010': -9_000_00 })
}

const ceramics = [
  { name: 'Stoneware mug', cost: 8_50, price: 19_00, first: 400, sold: [310, 335, 420, 290] },
  { name: 'Serving bowl', cost: 14_00, price: 32_00, first: 150, sold: [120, 130, 165, 110] },
  { name: 'Tall vase', cost: 32_00, price: 74_00, first: 60, sold: [40, 46, 58, 37] },
  { name: 'Teapot with strainer', cost: 46_00, price: 105_00, first: 40, sold: [22, 25, 34, 19] },
]

/** A pottery shop in Germany: goods bought with tax, sold in the shop and to hotels, and the tax paid on. */
function keepShop(month: DemoMonth) {
  const { at, pick, post, invoice, bill, move, balance } = month
  const rate = 19
  const buy = (
    day: number,
    description: string,
    amount: (each: (typeof ceramics)[number]) => number,
  ) => {
    move(
      day,
      description,
      ceramics.map((each) => ({
        name: each.name,
        quantity: amount(each),
        unit_cost: each.cost / 100,
        unit_price: each.price / 100,
      })),
    )
    bill(
      day,
      'Töpferei Hallberg & Söhne',
      // What was received and waits for its bill.
      ceramics.map((each) => ({
        description: each.name,
        code: '2050',
        price: each.cost,
        quantity: amount(each),
      })),
      { rate, paidAfter: 24 },
    )
  }
  if (at === 0) {
    post(1, 'Owner pays in', { '1010': 45_000_00, '3000': -45_000_00 })
    bill(
      2,
      'Ladenbau Brandt GmbH',
      [{ description: 'Shop fittings', code: '1510', price: 11_400_00 }],
      { rate, days: 14 },
    )
    buy(2, 'First stock of ceramics', ({ first }) => first)
  }
  post(1, 'Shop rent', { '6200': 1_850_00, '1010': -1_850_00 })
  // What was charged last month, less what was paid to suppliers.
  post(10, 'Value added tax for last month', {
    '2200': -balance('2200'),
    '1410': -balance('1410'),
    '1010': balance('2200') + balance('1410'),
  })
  buy(14, 'Ceramics from the workshop', ({ sold }) => pick(sold[0]!, ...sold.slice(1)))
  bill(
    17,
    'Paketdienst Nordwind',
    [{ description: 'Parcels and packaging', code: '5410', price: pick(486_40, 512_90, 633_15) }],
    { rate, days: 14 },
  )
  payWages(month, 4_650_00)
  const sales = ceramics.map(({ name, price, sold }) => {
    const quantity = pick(sold[0]!, ...sold.slice(1))
    // A tenth goes to hotels and cafés.
    return { description: name, price, quantity, toHotels: Math.floor(quantity / 10) }
  })
  invoice(
    24,
    pick('Hotel Lindenallee', 'Café Morgenrot', 'Pension Seeblick'),
    sales.map(({ toHotels, ...line }) => ({ ...line, code: '4000', quantity: toHotels })),
    { rate, days: 14, paidAfter: pick(14, 12, 40) },
  )
  invoice(
    28,
    'Customers of the shop',
    sales.map(({ toHotels, quantity, ...line }) => ({
      ...line,
      code: '4000',
      quantity: quantity - toHotels,
    })),
    { rate, days: 0 },
  )
  move(
    28,
    'Goods sold',
    sales.map(({ description, quantity }) => ({ name: description, quantity: -quantity })),
  )
  const fees = pick(119_90, 135_40, 169_85)
  post(28, 'Payment fees', { '6810': fees, '1010': -fees })
}

/** A software company in Britain, funded by investors: subscriptions billed ahead and earned by the month. */
function keepSoftware(month: DemoMonth) {
  const { at, pick, post, invoice, bill, balance } = month
  const rate = 20
  if (at === 0) post(1, 'Seed round', { '1010': 750_000_00, '3200': -750_000_00 })
  post(1, 'Office rent', { '6200': 4_100_00, '1010': -4_100_00 })
  bill(
    6,
    'Northgate Hosting',
    [{ description: 'Servers and storage', code: '5400', price: 2_900_00 + at * 145_00 }],
    { rate, days: 14 },
  )
  post(7, 'Software subscriptions', {
    '6310': pick(1_240_00, 1_240_00, 1_395_00),
    '1010': -pick(1_240_00, 1_240_00, 1_395_00),
  })
  bill(
    13,
    'Larkspur Media',
    [{ description: 'Advertising', code: '6000', price: pick(5_200_00, 6_800_00, 4_350_00) }],
    { rate },
  )
  // A twelfth of the yearly plans runs out each month and is billed again.
  const yearly = 21_600_00 + at * 1_350_00
  const plan = (price: number) => ({ description: 'Yearly subscription', code: '2600', price })
  const large = Math.round(yearly * 0.6)
  invoice(15, pick('Fenwick Dairies', 'Marlowe Surveyors', 'Ashdown School Trust'), [plan(large)], {
    rate,
    paidAfter: pick(26, 30, 52),
  })
  invoice(15, pick('Copperline Rail', 'Tamsin Hale Architects'), [plan(yearly - large)], {
    rate,
    paidAfter: 21,
  })
  if (at % 3 === 0 && at > 0) {
    post(20, 'Value added tax paid', {
      '2200': -balance('2200'),
      '1410': -balance('1410'),
      '1010': balance('2200') + balance('1410'),
    })
  }
  payWages(month, 38_400_00 + Math.floor(at / 4) * 5_200_00, '6120')
  const earned = Math.round(-balance('2600') / 6)
  post(28, 'Subscriptions earned', { '2600': earned, '4010': -earned })
  const support = pick(3_200_00, 0, 4_750_00)
  if (support) {
    invoice(
      28,
      pick('Fenwick Dairies', 'Marlowe Surveyors', 'Ashdown School Trust'),
      [{ description: 'Onboarding', code: '4100', price: support }],
      { rate, days: 14 },
    )
  }
}

/** Companies to look around in, with a year of books. Nothing in them is anyone's. */
export const demoCompanies: readonly DemoCompany[] = [
  {
    key: 'consulting',
    description: 'A consultancy in the United States: fees, travel and a small team.',
    entries: {
      ...base,
      name: 'Alder & Finch Consulting Demo',
      industry: 'Consulting',
      base_currency: 'USD',
      country: 'US',
      coaTemplateKey: 'services',
      answers: {
        ...defaultAnswers,
        businessKind: 'services',
        usesProjects: true,
        sendsEstimates: true,
        teamSize: 'small',
      },
    },
    books: (today) => keepDemoBooks(today, keepConsultancy),
  },
  {
    key: 'shop',
    description: 'A ceramics shop in Germany: stock, online sales and value added tax.',
    entries: {
      ...base,
      name: 'Lindenhof Keramik Demo',
      industry: 'Retail',
      base_currency: 'EUR',
      country: 'DE',
      coaTemplateKey: 'products',
      answers: {
        ...defaultAnswers,
        businessKind: 'products',
        tracksInventory: true,
        runsPayroll: true,
        teamSize: 'small',
      },
    },
    books: (today) => keepDemoBooks(today, keepShop),
  },
  {
    key: 'software',
    description: 'A software start-up in Britain: investors, subscriptions and deferred revenue.',
    entries: {
      ...base,
      name: 'Tidewater Cloud Demo',
      industry: 'Software',
      base_currency: 'GBP',
      country: 'GB',
      fiscal_year_start: 4,
      coaTemplateKey: 'software',
      answers: {
        ...defaultAnswers,
        businessKind: 'software',
        runsPayroll: true,
        multiCurrency: true,
        teamSize: 'medium',
      },
    },
    books: (today) => keepDemoBooks(today, keepSoftware),
  },
]
