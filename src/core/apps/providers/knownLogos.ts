/** Logos of well-known tools that come along as files, by the names of the collections that hold them. */
export const knownLogos: Partial<Record<string, string>> = {
  Airtable: 'logos:airtable',
  Anthropic: 'simple-icons:anthropic',
  Asana: 'logos:asana-icon',
  Calendly: 'simple-icons:calendly',
  Canva: 'simple-icons:canva',
  Cohere: 'logos:cohere-icon',
  DeepL: 'simple-icons:deepl',
  DeepSeek: 'logos:deepseek-icon',
  DocuSign: 'simple-icons:docusign',
  Dropbox: 'logos:dropbox',
  ElevenLabs: 'simple-icons:elevenlabs',
  Figma: 'logos:figma',
  FigJam: 'logos:figma',
  GitHub: 'simple-icons:github',
  Google: 'logos:google-icon',
  'Google Docs': 'simple-icons:googledocs',
  'Google Sheets': 'simple-icons:googlesheets',
  'Help Scout': 'logos:helpscout-icon',
  HubSpot: 'simple-icons:hubspot',
  Intercom: 'logos:intercom-icon',
  Linear: 'logos:linear-icon',
  Mailchimp: 'simple-icons:mailchimp',
  Meta: 'logos:meta-icon',
  Miro: 'logos:miro-icon',
  Mistral: 'logos:mistral-ai-icon',
  Notion: 'logos:notion-icon',
  OpenAI: 'simple-icons:openai',
  Perplexity: 'logos:perplexity-icon',
  QuickBooks: 'simple-icons:quickbooks',
  Salesforce: 'logos:salesforce',
  Slack: 'logos:slack-icon',
  Stability: 'logos:stability-ai-icon',
  Stripe: 'simple-icons:stripe',
  Trello: 'logos:trello',
  Typeform: 'logos:typeform-icon',
  Xero: 'logos:xero',
  Zapier: 'logos:zapier-icon',
  Zendesk: 'logos:zendesk-icon',
  Zoom: 'logos:zoom-icon',
}

/** Where the page finds such a logo. */
export const logoFileOf = (name: string): string | undefined => {
  const logo = knownLogos[name]
  return logo && `/logos/${logo.split(':')[1]}.svg`
}
