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
  const { at, pick, post, balance } = month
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
  post(12, 'Clients pay last month’s invoices', {
    '1010': balance('1200'),
    '1200': -balance('1200'),
  })
  post(15, 'Company card paid', { '2100': -balance('2100'), '1010': balance('2100') })
  post(18, 'Subcontracted research', {
    '5400': pick(2_400_00, 3_150_00, 0, 1_800_00),
    '1010': -pick(2_400_00, 3_150_00, 0, 1_800_00),
  })
  post(20, 'Bank fees', { '6800': 35_00, '1010': -35_00 })
  payWages(month, 21_500_00)
  const advice = pick(34_800_00, 38_250_00, 31_400_00, 41_900_00, 36_600_00)
  const projects = pick(9_500_00, 6_200_00, 12_750_00)
  post(28, 'Consulting and projects billed', {
    '1200': advice + projects,
    '4100': -advice,
    '4110': -projects,
  })
  post(28, 'Depreciation', { '6700': 240_00, '1590': -240_00 })
  if (at % 3 === 2) post(28, 'Distribution to the owner', { '3100': 9_000_00, '1010': -9_000_00 })
}

/** A pottery shop in Germany: goods bought with tax, sold in the shop and online, and the tax paid on. */
function keepShop(month: DemoMonth) {
  const { at, pick, post, balance } = month
  const withTax = (net: number) => Math.round(net * 0.19)
  if (at === 0) {
    post(1, 'Owner pays in', { '1010': 45_000_00, '3000': -45_000_00 })
    post(2, 'Shop fittings', {
      '1510': 11_400_00,
      '1410': withTax(11_400_00),
      '1010': -(11_400_00 + withTax(11_400_00)),
    })
    post(2, 'First stock of ceramics', {
      '1300': 14_000_00,
      '1410': withTax(14_000_00),
      '2000': -(14_000_00 + withTax(14_000_00)),
    })
  }
  post(1, 'Shop rent', { '6200': 1_850_00, '1010': -1_850_00 })
  post(8, 'Suppliers paid', { '2000': -balance('2000'), '1010': balance('2000') })
  // What was charged last month, less what was paid to suppliers.
  post(10, 'Value added tax for last month', {
    '2200': -balance('2200'),
    '1410': -balance('1410'),
    '1010': balance('2200') + balance('1410'),
  })
  const goods = pick(7_900_00, 8_450_00, 9_200_00, 7_250_00)
  post(14, 'Ceramics from the workshops', {
    '1300': goods,
    '1410': withTax(goods),
    '2000': -(goods + withTax(goods)),
  })
  const postage = pick(486_40, 512_90, 633_15)
  post(17, 'Parcels and packaging', {
    '5410': postage,
    '1410': withTax(postage),
    '1010': -(postage + withTax(postage)),
  })
  payWages(month, 4_650_00)
  const counter = pick(11_840_00, 12_615_50, 14_230_00, 10_970_00)
  const online = pick(6_310_00, 7_125_00, 8_940_50)
  const tax = withTax(counter + online)
  post(28, 'Sales of the month', {
    '1010': counter + online + tax,
    '4000': -counter,
    '4010': -online,
    '2200': -tax,
  })
  const sold = Math.round((counter + online) * 0.44)
  post(28, 'Cost of the goods sold', { '5000': sold, '1300': -sold })
  post(28, 'Payment fees', {
    '6810': Math.round(online * 0.019),
    '1010': -Math.round(online * 0.019),
  })
}

/** A software company in Britain, funded by investors: subscriptions billed ahead and earned by the month. */
function keepSoftware(month: DemoMonth) {
  const { at, pick, post, balance } = month
  if (at === 0) post(1, 'Seed round', { '1010': 750_000_00, '3200': -750_000_00 })
  post(1, 'Office rent', { '6200': 4_100_00, '1010': -4_100_00 })
  post(6, 'Hosting', { '5400': 2_900_00 + at * 145_00, '1010': -(2_900_00 + at * 145_00) })
  post(7, 'Software subscriptions', {
    '6310': pick(1_240_00, 1_240_00, 1_395_00),
    '1010': -pick(1_240_00, 1_240_00, 1_395_00),
  })
  post(11, 'Customers pay', { '1010': balance('1200'), '1200': -balance('1200') })
  post(13, 'Advertising', {
    '6000': pick(5_200_00, 6_800_00, 4_350_00),
    '1010': -pick(5_200_00, 6_800_00, 4_350_00),
  })
  // A twelfth of what stands there, as yearly plans run out.
  const yearly = 21_600_00 + at * 1_350_00
  const tax = Math.round(yearly * 0.2)
  post(15, 'Yearly subscriptions billed', { '1200': yearly + tax, '2600': -yearly, '2200': -tax })
  if (at % 3 === 0 && at > 0)
    post(20, 'Value added tax paid', { '2200': -balance('2200'), '1010': balance('2200') })
  payWages(month, 38_400_00 + Math.floor(at / 4) * 5_200_00, '6120')
  const earned = Math.round(-balance('2600') / 6)
  post(28, 'Subscriptions earned', { '2600': earned, '4010': -earned })
  const support = pick(3_200_00, 0, 4_750_00)
  if (support)
    post(28, 'Onboarding of new customers', {
      '1010': support + Math.round(support * 0.2),
      '4100': -support,
      '2200': -Math.round(support * 0.2),
    })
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
