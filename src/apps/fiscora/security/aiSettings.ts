export const aiModels = [
  [
    'google/gemini-2.5-flash',
    'Gemini 2.5 Flash',
    'Balanced default — free during the promo window.',
  ],
  [
    'google/gemini-2.5-flash-lite',
    'Gemini 2.5 Flash Lite',
    'Cheapest & fastest. Best for classification.',
  ],
  ['google/gemini-2.5-pro', 'Gemini 2.5 Pro', 'Highest reasoning quality, most expensive.'],
  ['openai/gpt-5-mini', 'GPT-5 Mini', 'Cheap OpenAI option.'],
  ['openai/gpt-5', 'GPT-5', 'High quality OpenAI.'],
  ['openai/gpt-5-nano', 'GPT-5 Nano', 'Fastest OpenAI, smallest context.'],
] as const

export const aiSurfaces = [
  [
    'categorisation',
    'Transaction categorisation',
    'Suggest accounts & tax codes for bank lines and bills.',
  ],
  [
    'receipt_ocr',
    'Receipt OCR & extraction',
    'Extract vendor / total / tax from uploaded receipts.',
  ],
  [
    'anomaly_detection',
    'Anomaly detection',
    'Flag duplicate bills, unusual amounts, off-pattern spend.',
  ],
  [
    'narrative_reports',
    'Narrative reports',
    'Plain-English commentary on P&L / cashflow movements.',
  ],
  [
    'search',
    'Natural-language search',
    'Search invoices, bills, journals with everyday questions.',
  ],
  ['forecasting', 'Cashflow forecasting', 'Project receivables, payables, and runway.'],
  [
    'suggested_journals',
    'Suggested journals',
    'Propose adjusting / accrual entries at period close.',
  ],
] as const

export const dataSharing = {
  anonymised: 'Without names and addresses',
  full: 'As they are',
  none: 'Nothing but the question',
}
