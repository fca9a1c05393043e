import { slugOf } from '#lib/slug.ts'

/** The kinds of paper that a company keeps, in the order in which an investor's counsel asks for them. */
export const documentTypeSections = [
  { key: 'corporate', label: 'Company' },
  { key: 'governance', label: 'Board and shareholders' },
  { key: 'equity', label: 'Shares' },
  { key: 'financing', label: 'Financing' },
  { key: 'plan', label: 'Equity plan and grants' },
  { key: 'people', label: 'People' },
  { key: 'ip', label: 'Intellectual property' },
  { key: 'contracts', label: 'Contracts' },
  { key: 'finance', label: 'Finance and tax' },
  { key: 'compliance', label: 'Compliance and disputes' },
  { key: 'identity', label: 'Identity' },
] as const

type Section = (typeof documentTypeSections)[number]['key']

export interface DocumentType {
  section: Section
  /** Kept among a document's tags. */
  slug: string
  label: string
  /** The document's `category`, by which holders see their own papers grouped. */
  category: string
  /** Other names of the same paper. */
  aliases?: string[]
  /** Words to find it by. */
  keywords?: string[]
}

const type = (
  section: Section,
  label: string,
  category: string,
  aliases: string[] = [],
  keywords: string[] = [],
): DocumentType => ({ section, slug: slugOf(label), label, category, aliases, keywords })

export const documentTypes: readonly DocumentType[] = [
  type('corporate', 'Certificate of incorporation', 'formation', [
    'Articles of incorporation',
    'Charter',
    'Certificate of formation',
  ]),
  type('corporate', 'Articles of association', 'formation', [
    'Memorandum of association',
    'Satzung',
  ]),
  type('corporate', 'Bylaws', 'formation', ['By-laws']),
  type('corporate', 'Operating agreement', 'formation', ['LLC agreement']),
  type('corporate', 'Trade license', 'formation', ['Trade licence', 'Commercial license']),
  type(
    'corporate',
    'Registry extract',
    'formation',
    ['Commercial register extract', 'Certificate of incumbency'],
    ['handelsregister', 'companies house'],
  ),
  type('corporate', 'Certificate of good standing', 'compliance', ['Good standing certificate']),
  type('corporate', 'Organization chart', 'governance', ['Org chart', 'Group structure']),

  type('governance', 'Board consent', 'governance', [
    'Board resolution',
    'Unanimous written consent',
  ]),
  type('governance', 'Board minutes', 'governance', ['Minutes of the board']),
  type('governance', 'Board deck', 'governance', ['Board pack', 'Board materials']),
  type('governance', 'Shareholder consent', 'governance', [
    'Stockholder consent',
    'Shareholder resolution',
  ]),
  type('governance', 'Shareholder minutes', 'governance', ['AGM minutes', 'General meeting']),
  type('governance', 'Power of attorney', 'governance', ['Proxy']),
  type('governance', 'Indemnification agreement', 'governance', ['Director indemnity']),

  type('equity', 'Cap table', 'cap_table', ['Capitalization table']),
  type('equity', 'Share register', 'cap_table', ['Stock ledger', 'Register of members']),
  type('equity', 'Share certificate', 'stock_certificate', ['Stock certificate']),
  type('equity', 'Founder stock purchase agreement', 'stock_purchase', [
    'Restricted stock purchase agreement',
    'Founder shares',
  ]),
  type('equity', 'Share transfer agreement', 'stock_purchase', [
    'Stock transfer',
    'Secondary sale',
  ]),
  type('equity', 'Repurchase agreement', 'stock_purchase', ['Share buyback']),
  type('equity', 'Warrant', 'warrant', ['Warrant to purchase stock']),

  type('financing', 'SAFE', 'safe', ['Simple agreement for future equity']),
  type('financing', 'Convertible note', 'convertible_note', [
    'Convertible loan',
    'Note purchase agreement',
  ]),
  type('financing', 'Term sheet', 'term_sheet', ['Heads of terms']),
  type('financing', 'Share purchase agreement', 'stock_purchase', [
    'Stock purchase agreement',
    'SPA',
  ]),
  type('financing', 'Subscription agreement', 'stock_purchase', ['Investment agreement']),
  type('financing', 'Shareholders agreement', 'shareholders_agreement', [
    'Stockholders agreement',
    'SHA',
  ]),
  type('financing', "Investors' rights agreement", 'shareholders_agreement', ['IRA']),
  type('financing', 'Voting agreement', 'shareholders_agreement'),
  type('financing', 'Right of first refusal and co-sale agreement', 'shareholders_agreement', [
    'ROFR',
    'Co-sale agreement',
  ]),
  type('financing', 'Side letter', 'shareholders_agreement', ['Management rights letter']),
  type('financing', 'Disclosure schedule', 'financing', ['Disclosure letter']),
  type('financing', 'Legal opinion', 'financing'),
  type('financing', 'Securities filing', 'compliance', ['Form D', 'Blue sky filing']),
  type('financing', 'Pitch deck', 'financing', ['Investor presentation']),
  type('financing', 'Investor update', 'financing', ['Investor report']),

  type('plan', 'Equity incentive plan', 'plan', ['Stock option plan', 'ESOP', 'VSOP']),
  type('plan', 'Contribution equity framework', 'plan'),
  type('plan', 'Advisor milestone credit agreement', 'grant_agreement'),
  type('plan', 'Option agreement', 'option_agreement', ['Stock option grant', 'Grant notice']),
  type('plan', 'Restricted stock agreement', 'grant_agreement', ['RSA', 'RSU agreement']),
  type('plan', 'Exercise notice', 'exercise', ['Notice of exercise']),
  type('plan', '83(b) election', 'tax', ['83b']),
  type('plan', '409A valuation', 'valuation', ['Fair market value report', 'Share valuation']),

  type('people', 'Employment agreement', 'employment', ['Employment contract']),
  type('people', 'Offer letter', 'employment', ['Job offer']),
  type('people', 'Contractor agreement', 'employment', ['Consulting agreement', 'Freelancer']),
  type('people', 'Advisor agreement', 'employment', ['FAST agreement', 'Advisory agreement']),
  type('people', 'Separation agreement', 'employment', ['Termination letter', 'Release']),
  type('people', 'Employee handbook', 'employment', ['HR policy']),
  type('people', 'Payroll record', 'employment', ['Payslip', 'WPS']),

  type('ip', 'IP assignment agreement', 'ip', [
    'PIIA',
    'CIIAA',
    'Invention assignment',
    'Technology assignment',
  ]),
  type('ip', 'Patent', 'ip', ['Patent application']),
  type('ip', 'Trademark', 'ip', ['Trade mark', 'Brand registration']),
  type('ip', 'License agreement', 'ip', ['Licence agreement', 'Software licence']),
  type('ip', 'Open source list', 'ip', ['SBOM', 'Third-party software']),
  type('ip', 'Domain registration', 'ip'),

  type('contracts', 'Non-disclosure agreement', 'contract', ['NDA', 'Confidentiality agreement']),
  type('contracts', 'Customer agreement', 'contract', ['Master services agreement', 'MSA']),
  type('contracts', 'Statement of work', 'contract', ['SOW', 'Order form']),
  type('contracts', 'Vendor agreement', 'contract', ['Supplier agreement']),
  type('contracts', 'Partnership agreement', 'contract', ['Joint venture', 'Reseller agreement']),
  type('contracts', 'Letter of intent', 'contract', ['LOI', 'Memorandum of understanding', 'MOU']),
  type('contracts', 'Lease agreement', 'contract', ['Tenancy', 'Ejari', 'Office rent']),
  type('contracts', 'Loan agreement', 'contract', ['Credit agreement', 'Venture debt']),
  type('contracts', 'Terms of service', 'contract', ['Terms and conditions']),
  type('contracts', 'Data processing agreement', 'contract', ['DPA']),

  type('finance', 'Financial statements', 'finance', ['Annual accounts', 'Balance sheet', 'P&L']),
  type('finance', 'Audit report', 'finance', ["Auditor's report"]),
  type('finance', 'Financial model', 'finance', ['Budget', 'Forecast']),
  type('finance', 'Bank statement', 'finance'),
  type('finance', 'Bank account letter', 'finance', ['Wire instructions', 'IBAN letter']),
  type('finance', 'Invoice', 'finance', ['Receipt']),
  type('finance', 'Tax return', 'tax', ['Tax filing', 'Form 1120']),
  type('finance', 'Tax registration', 'tax', ['EIN letter', 'VAT certificate', 'TRN']),

  type('compliance', 'Insurance policy', 'compliance', ['D&O insurance']),
  type('compliance', 'Permit', 'compliance', ['Regulatory approval']),
  type('compliance', 'Beneficial ownership report', 'compliance', [
    'UBO declaration',
    'BOI report',
  ]),
  type('compliance', 'Annual report filing', 'compliance', [
    'Franchise tax report',
    'Annual return',
  ]),
  type('compliance', 'Privacy policy', 'compliance', ['GDPR record']),
  type('compliance', 'Security report', 'compliance', ['SOC 2', 'ISO 27001', 'Penetration test']),
  type('compliance', 'Litigation document', 'compliance', ['Claim', 'Settlement agreement']),

  type('identity', 'Passport', 'identity'),
  type('identity', 'Identity card', 'identity', ['Emirates ID', "Driver's license", 'National ID']),
  type('identity', 'Visa', 'identity', ['Residence permit']),
  type('identity', 'Proof of address', 'identity', ['Utility bill']),
  type('identity', 'KYC form', 'identity', ['Know your customer', 'W-9', 'W-8BEN']),
]

const bySlug = new Map(documentTypes.map((each) => [each.slug, each]))

export const documentTypeBySlug = (slug: string | null | undefined): DocumentType | undefined =>
  bySlug.get(slug ?? '')

export const documentTypeSlugFromTags = (tags: readonly string[] | null | undefined) =>
  tags?.find((tag) => bySlug.has(tag))

/** What papers of no known type are marked with when they come in. */
const untyped = 'document'

/** The tags with this type, or with none, behind all others. */
export function tagsWithDocumentType(
  tags: readonly string[] | null | undefined,
  slug: string | null | undefined,
): string[] {
  const others = (tags ?? []).filter((tag) => !bySlug.has(tag) && tag !== untyped)
  return slug ? [...others, slug] : others
}

/** Marks what came in by itself, whatever it is. */
export const importTag = 'vdr-import'

/** Marks what was written here. */
const studioTag = 'doc-studio'

/** Begins the tag that says under which envelope a document is being signed. */
export const envelopeTagPrefix = 'esign:'

/** Tags that the product keeps for itself: people neither search nor see them. */
export const isInternalDocumentTag = (tag: string): boolean =>
  tag === importTag || tag === studioTag || tag.startsWith(envelopeTagPrefix)

export const documentStatusLabels = {
  draft: 'Draft',
  pending_signature: 'Sent',
  executed: 'Executed',
  archived: 'Archived',
} as const

export type DocumentStatus = keyof typeof documentStatusLabels
