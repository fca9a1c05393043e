/** What a contract is checked for, and in which steps. */
export const complianceCategories = [
  'Core Terms',
  'Data Privacy',
  'Risk Management',
  'Regulatory',
  'IP Rights',
] as const

export interface Requirement {
  requirement: string
  category: string
  severity: 'high' | 'medium' | 'low'
  /** What a practice says of its own: what exactly it wants, and what to write where it is missing. */
  details?: string
  remediation?: string
}

const listed: [string, (typeof complianceCategories)[number], Requirement['severity']][] = [
  ['Governing Law clause present', 'Core Terms', 'high'],
  ['Dispute Resolution mechanism', 'Core Terms', 'high'],
  ['Data Protection provisions (GDPR)', 'Data Privacy', 'high'],
  ['Force Majeure clause', 'Risk Management', 'medium'],
  ['Limitation of Liability cap', 'Risk Management', 'high'],
  ['Anti-Bribery / FCPA compliance', 'Regulatory', 'high'],
  ['Intellectual Property assignment', 'IP Rights', 'high'],
  ['Termination notice period', 'Core Terms', 'medium'],
  ['Confidentiality obligations', 'Data Privacy', 'medium'],
  ['Indemnification provisions', 'Risk Management', 'medium'],
  ['Assignment restrictions', 'Core Terms', 'low'],
  ['Insurance requirements', 'Risk Management', 'medium'],
]
export const usualRequirements: Requirement[] = listed.map(([requirement, category, severity]) => ({
  requirement,
  category,
  severity,
}))

const isLaw = ({ requirement }: Requirement) => /governing|applicable law/i.test(requirement)
const of = (category: string) => (one: Requirement) => one.category === category

/** The steps of a scan, each with what it looks for. The first one opens the document, the last one closes the report. */
export const complianceSteps: { message: string; asks?: (one: Requirement) => boolean }[] = [
  { message: 'Analyzing document structure...' },
  {
    message: 'Checking governing law clauses...',
    asks: (one) => of('Core Terms')(one) && isLaw(one),
  },
  {
    message: 'Verifying dispute resolution...',
    asks: (one) => of('Core Terms')(one) && !isLaw(one),
  },
  { message: 'Scanning data privacy provisions...', asks: of('Data Privacy') },
  { message: 'Reviewing risk management terms...', asks: of('Risk Management') },
  {
    message: 'Checking regulatory compliance...',
    asks: ({ category }) =>
      category === 'Regulatory' || !complianceCategories.some((known) => known === category),
  },
  { message: 'Validating IP provisions...', asks: of('IP Rights') },
  { message: 'Generating compliance report...' },
]
