/*
 * Supplies example records for a fundraise, as one object with a list for each kind of entry. The
 * investors of the sample round are the base: meeting notes are generated from them, and signals
 * point to them by id. Questions, objections, diligence answers, personas and slides start from
 * the usual lists, and some gain example answers on top. Slides and competitors are prepared
 * before the export because other entries refer to their ids. All of it is computed once, when the
 * module is loaded.
 */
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

/**
 * One million, so that the check sizes of the syndicate candidates read as 5 * M or 0.5 * M and
 * still end up as plain numbers.
 */
const M = 1_000_000
/**
 * Dates are counted back from the local day, so the examples look recent whenever they are loaded:
 * ago(6) is six days before. The day is taken at load, so a page left open past midnight keeps the
 * earlier dates.
 */
const ago = (days: number) => addDays(localToday(), -days)
/**
 * Finds an investor's id by the exact name. A name that matches nobody gives an empty string and
 * no error, so renaming somebody in sampleInvestors silently detaches the signals below that use
 * the old name. If two share a name, the first one is taken.
 */
const idOf = (name: string) => sampleInvestors.find((row) => row.name === name)?.id ?? ''

/**
 * The generator gets a reduced copy of each investor, with a null firm turned into undefined. From
 * each note it returns, the investor's name, the firm and the creation time are taken off, and the
 * remaining fields are kept as they are. The underscore names exist only to leave those three out
 * of the rest object.
 */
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

/**
 * Ids follow the position, starting at "slide-1", and the practice run below uses them to link its
 * results to the slides. Reordering usualSlides therefore moves the ids to other slides. The slide
 * is spread after the id, so an id of its own would win over the numbered one.
 */
const slides = usualSlides.map((slide, i) => ({ id: `slide-${i + 1}`, ...slide }))

/**
 * Each row is a list of values by position, and its order must match the destructuring under the
 * competitor key: name, logo, category, region and so on. The map at the end appends the focus by
 * index, so the first row gets 'Calibration as a service for large plants'. There are eight rows
 * and eight texts, and a row added without a text in the same place would have an undefined focus.
 * Mixing years with strings widens the type of the cells, which is why founded goes through Number
 * later.
 */
const competitors = [
  ['Placeholder Pay', '🟦', 'direct', 'Global', 'Northport', 2016, '$85M', '$400M', '$31M', '240'],
  [
    'Fictional Foods',
    '🟩',
    'direct',
    'Global',
    'Westhaven',
    2012,
    'Self-funded',
    '—',
    '$60M+',
    '500+',
  ],
  [
    'Invented Instruments',
    '🟪',
    'direct',
    'Global',
    'Lakeview',
    2018,
    '$42M',
    '$190M',
    '$12M',
    '130',
  ],
  ['Sample Scales', '🟥', 'direct', 'Global', 'Millbrook', 2014, '$120M', '$700M', '$48M', '410'],
  [
    'Mock Maintenance',
    '🟨',
    'adjacent',
    'Global',
    'Highfield',
    2010,
    '$210M',
    '$1.4B',
    '$95M',
    '900+',
  ],
  ['Test Twins', '⬛', 'adjacent', 'Global', 'Riverton', 2019, '$30M', '$140M', '$6M', '85'],
  [
    'Example Gauges',
    '🟧',
    'potential',
    'MENA',
    'Eastfield',
    1998,
    'Self-funded',
    '—',
    '$20M',
    '160',
  ],
  ['Specimen Sands', '🟫', 'potential', 'MENA', 'Southbay', 2021, '$9M', '$40M', '$1M', '35'],
].map((row, i) => [
  ...row,
  [
    'Calibration as a service for large plants',
    'Quality software for food makers',
    'Sensors with their own software',
    'Weighing and dosing',
    'Maintenance plans for whole sites',
    'Digital twins of production lines',
    'Hand-held instruments',
    'Measuring in heat and dust',
  ][i],
])

/**
 * Several lists depend on position. The example answer goes to the first usual question and the
 * example response to the second objection, so reordering those lists moves them. Readiness and
 * owner repeat in cycles: the sixth diligence answer is 'ready' again, like the first. Practice
 * times shift each target by 5, -8, 22 or -4 in turn. In a feature's support string, the letter's
 * place is the competitor's number: 'pnpnnn' makes competitor-1 partial and competitor-2 none. The
 * strings have six letters, so the last two of the eight competitors have no entry.
 */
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
  competitor: competitors.map(
    (
      [name, logo, category, region, hq, founded, funding, valuation, arr, employees, focus],
      i,
    ) => ({
      id: `competitor-${i + 1}`,
      name,
      logo,
      category,
      region,
      hq,
      founded: Number(founded),
      funding,
      valuation,
      arr,
      employees,
      focus,
    }),
  ),
  // Each letter is a competitor's support: full, partial or none.
  feature: (
    [
      ['Calibrates itself', 'core', 'superior', 'pnpnnn'],
      ['Reports for auditors', 'core', 'full', 'ffpffp'],
      ['Works without a network', 'core', 'full', 'pnfnpn'],
      ['Several plants in one view', 'core', 'full', 'fffpfn'],
      ['Own alarms', 'core', 'full', 'ffpffp'],
      ['Runs on a phone', 'core', 'full', 'pffnpf'],
      ['Takes any maker’s instruments', 'advanced', 'superior', 'nnpnpn'],
      ['Rights by plant and shift', 'advanced', 'full', 'fpnfpn'],
      ['Signed measurements', 'advanced', 'full', 'pnnpfn'],
      ['Spare parts by themselves', 'advanced', 'full', 'nnnpnn'],
      ['Programs can ask it', 'advanced', 'full', 'ffpnfp'],
      ['Trains new operators', 'advanced', 'full', 'npnnpn'],
      ['Predicts when an instrument drifts', 'ai', 'superior', 'npnnnn'],
      ['Explains a failed batch', 'ai', 'superior', 'nnnnpn'],
      ['Reads old paper logs', 'ai', 'full', 'nnpnpn'],
      ['Answers questions about a plant', 'ai', 'full', 'pnnpfn'],
    ] as const
  ).map(([feature, category, own, support]) => ({
    feature,
    category,
    own,
    competitors: Object.fromEntries(
      [...support].map((letter, i) => [
        `competitor-${i + 1}`,
        { f: 'full', p: 'partial', n: 'none' }[letter],
      ]),
    ),
  })),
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
    {
      dimension: 'Time to value',
      ownScore: 88,
      avgCompetitor: 52,
      description: 'A line measures on the day of its delivery.',
    },
    {
      dimension: 'Integrations',
      ownScore: 76,
      avgCompetitor: 61,
      description: 'Instruments of eleven makers are known by name.',
    },
    {
      dimension: 'Price',
      ownScore: 79,
      avgCompetitor: 58,
      description: 'By line, and not by head.',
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
