import { addDays, localToday } from '#lib/day.ts'
import { sampleInvestors } from '../records/sampleRound.ts'
import { generateSampleMeetingNotes } from './meetings/generateSampleMeetingNotes.ts'
import { usualSlides } from './pitch/usualSlides.ts'
import {
  usualDiligence,
  usualObjections,
  usualPersonas,
  usualQuestions,
} from './questions/guidance.ts'

const M = 1_000_000
const ago = (days: number) => addDays(localToday(), -days)
const idOf = (name: string) => sampleInvestors.find((row) => row.name === name)?.id ?? ''

const notes = generateSampleMeetingNotes(
  sampleInvestors.map(({ id, name, firm, stage, warmth, type }) => ({
    id,
    name,
    firm: firm ?? undefined,
    stage,
    warmth,
    type,
  })),
).map(({ investorName: _, investorFirm: __, createdAt: ___, ...note }) => note)

const slides = usualSlides.map((slide, i) => ({ id: `slide-${i + 1}`, ...slide }))

export default {
  meeting_note: notes,
  signal: [
    {
      investorId: idOf('Ines Sample'),
      kind: 'internal_champion',
      date: ago(6),
      note: 'Her colleague tests the product every week.',
    },
    {
      investorId: idOf('Ines Sample'),
      kind: 'legal_engagement',
      date: ago(3),
      note: 'Their lawyers asked for the articles.',
    },
    {
      investorId: idOf('Ravi Sample'),
      kind: 'reference_check',
      date: ago(4),
      note: 'Called two of our customers.',
    },
    {
      investorId: idOf('Otto Sample'),
      kind: 'question_depth',
      date: ago(8),
      note: 'Asked how margins change with the second product.',
    },
  ],
  question: usualQuestions.map((question, i) =>
    i === 0
      ? {
          ...question,
          answer:
            '$25M. Two thirds for people who build and sell, the rest for the second factory line. It lasts 26 months.',
        }
      : question,
  ),
  objection: usualObjections.map((objection, i) =>
    i === 1
      ? {
          ...objection,
          response:
            'It would have to give up its yearly calibration contracts, which are a third of its profit. One tried, and stopped.',
          proof: ['The announcement and its withdrawal', 'Two customers who came from there'],
        }
      : objection,
  ),
  dd_answer: usualDiligence.map((answer, i) => ({
    ...answer,
    readiness: ['ready', 'ready', 'draft', 'ready', 'pending'][i % 5]!,
    owner: ['Mira', 'Emil'][i % 2]!,
  })),
  persona: usualPersonas,
  slide: slides,
  practice_run: [
    {
      date: ago(5),
      results: slides.map(({ id, targetDuration }, i) => ({
        slideId: id,
        timeSpent: targetDuration + [5, -8, 22, -4][i % 4]!,
        clarity: 3 + (i % 3),
        confidence: 4,
        dataUsage: 3 + (i % 2),
      })),
    },
  ],
  reference: [
    {
      name: 'Hana Sample',
      title: 'Head of Quality',
      company: 'Invented Robotics',
      category: 'client',
      relationship: 'First customer, and still the largest',
      yearsKnown: 3,
      contactMethod: 'By phone, in the afternoon',
      briefingNotes: 'We raise a Series A. Two investors will call you within two weeks.',
      talkingPoints: ['Downtime fell by a third', 'We answer within the hour'],
      anticipatedQuestions: [
        {
          id: 'q1',
          question: 'What would you do without them?',
          suggestedFraming: 'Tell how it was before, with the figures of that year.',
        },
      ],
      doNots: ['Prices of the new contract'],
      proTip: 'She likes to hear the questions before.',
    },
  ],
  competitor: [
    {
      id: 'competitor-1',
      name: 'Placeholder Pay',
      logo: '🟦',
      category: 'direct',
      region: 'Global',
      hq: 'Northport',
      founded: 2016,
      funding: '$85M',
      valuation: '$400M',
      arr: '$31M',
      employees: '240',
      focus: 'Calibration as a service for large plants',
    },
    {
      id: 'competitor-2',
      name: 'Fictional Foods',
      logo: '🟩',
      category: 'adjacent',
      region: 'Global',
      hq: 'Westhaven',
      founded: 2012,
      funding: 'Self-funded',
      arr: '$60M+',
      employees: '500+',
      focus: 'Quality software for food makers',
    },
    {
      id: 'competitor-3',
      name: 'Example Gauges',
      logo: '🟧',
      category: 'potential',
      region: 'Regional',
      hq: 'Eastfield',
      founded: 1998,
      focus: 'Hand-held instruments',
    },
  ],
  feature: [
    {
      feature: 'Calibrates itself',
      category: 'core',
      own: 'superior',
      competitors: { 'competitor-1': 'partial', 'competitor-2': 'none' },
    },
    {
      feature: 'Reports for auditors',
      category: 'core',
      own: 'full',
      competitors: { 'competitor-1': 'full', 'competitor-2': 'full' },
    },
    {
      feature: 'Predicts when an instrument drifts',
      category: 'ai',
      own: 'superior',
      competitors: { 'competitor-1': 'none' },
    },
  ],
  competitive_dimension: [
    {
      dimension: 'Precision',
      ownScore: 94,
      avgCompetitor: 71,
      description: 'Calibration runs with every measurement, not once a year.',
    },
    {
      dimension: 'Ease of use',
      ownScore: 82,
      avgCompetitor: 64,
      description: 'A new operator needs an hour instead of a course.',
    },
    {
      dimension: 'Reach',
      ownScore: 45,
      avgCompetitor: 78,
      description: 'They sell in forty countries, and we in six.',
    },
  ],
  comparable_deal: [
    {
      company: 'Invented Optics',
      relevance: 'direct',
      round: 'Series A',
      amount: '$22M',
      date: 'Last spring',
      leadInvestor: 'Example Mill Capital',
      insight: 'They closed on 21 times revenue with half our growth.',
    },
  ],
  limited_partner: [
    {
      name: 'Sample State Pension',
      type: 'pension',
      fit: 'strong',
      funds: ['Harbour Example Ventures'],
      interests: 'Industry that stays in the region',
    },
    {
      name: 'Invented Industries Holding',
      type: 'corporate',
      fit: 'moderate',
      funds: ['Placeholder Partners'],
      interests: 'Access to technology for its own plants',
    },
  ],
  fund_mandate: [
    {
      fund: 'Industrial Fund III',
      firm: 'Harbour Example Ventures',
      sector: 95,
      stage: 90,
      geography: 80,
      check: 85,
      notes: 'Software for industry, Series A and B, at least 10 % of the company.',
    },
    {
      fund: 'Growth Fund I',
      firm: 'Imaginary Growth',
      sector: 60,
      stage: 40,
      geography: 90,
      check: 55,
    },
  ],
  syndicate_candidate: [
    {
      name: 'Harbour Example Ventures',
      role: 'lead',
      included: true,
      minCheck: 5 * M,
      maxCheck: 12 * M,
      allocatedAmount: 12 * M,
      mandateScore: 88,
      boardSeat: true,
      proRata: true,
      strengths: ['Knows the buyers', 'Has led three such rounds'],
      concerns: ['Wants to decide on the next hire in sales'],
    },
    {
      name: 'Placeholder Partners',
      role: 'co_lead',
      included: true,
      minCheck: 2 * M,
      maxCheck: 8 * M,
      allocatedAmount: 8 * M,
      mandateScore: 81,
      boardSeat: false,
      proRata: true,
      strengths: ['A customer and an investor'],
      concerns: ['May want an exclusive right'],
      compatibility: [{ id: 'c1', name: 'Harbour Example Ventures', level: 'excellent' }],
    },
    {
      name: 'Sample Hill Family Office',
      role: 'follow',
      included: false,
      minCheck: 0.5 * M,
      maxCheck: 2 * M,
      allocatedAmount: 1.5 * M,
      mandateScore: 64,
    },
  ],
  lesson: [
    {
      title: 'Warm introductions brought nine of ten second meetings',
      category: 'win',
      impact: 'high',
      detail: 'Letters to people who didn’t know us were answered once in forty times.',
      nextRoundAction: 'Begin with the introductions, three months before the round.',
    },
    {
      title: 'The data room was ready two weeks too late',
      category: 'loss',
      impact: 'medium',
      detail: 'Two funds lost their pace while they waited for contracts.',
    },
  ],
}
