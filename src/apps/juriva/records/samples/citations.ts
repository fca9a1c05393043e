/**
 * Two court decisions on contracts as plain rows, each with a short citation, a Bluebook form and
 * its holding in one sentence. They carry no id and no time of creation, so code that needs those
 * has to add them.
 */
export const sampleCitations = [
  {
    title: 'Kel Kim Corp. v. Central Markets, Inc.',
    citation_text: '70 N.Y.2d 900 (1987)',
    court: 'New York Court of Appeals',
    year: 1987,
    category: 'contract',
    key_holding: 'A force majeure clause excuses only what it names, and events of the same kind.',
    bluebook: 'Kel Kim Corp. v. Cent. Mkts., Inc., 70 N.Y.2d 900 (1987).',
  },
  {
    title: 'Transatlantic Financing Corp. v. United States',
    citation_text: '363 F.2d 312 (D.C. Cir. 1966)',
    court: 'U.S. Court of Appeals, D.C. Circuit',
    year: 1966,
    category: 'contract',
    key_holding: 'What is only dearer than expected is not impracticable.',
    bluebook: 'Transatlantic Fin. Corp. v. United States, 363 F.2d 312 (D.C. Cir. 1966).',
  },
]
