/** Letters to candidates. Names in double braces stand for what the server knows when it writes. */
export const candidateLetters = {
  assessment_invite: {
    label: 'Assessment Invitation',
    category: 'Invitation',
    subject: "You're Invited: {{assessment_name}} Assessment",
    body: `Hi {{candidate_name}},

As part of your application, we would like you to take our {{assessment_name}} assessment.

What to expect:
• It takes about {{duration}} minutes.
• You choose when to begin, and the clock starts only then.
• A steady internet connection helps. If yours breaks off, your answers wait on your device.

{{assessment_link}}

If anything is unclear, just answer this letter.

Good luck,
{{company_name}} Hiring Team`,
  },
  reminder: {
    label: 'Friendly Reminder',
    category: 'Reminder',
    subject: 'Reminder: Complete Your {{assessment_name}} Assessment',
    body: `Hi {{candidate_name}},

Your {{assessment_name}} assessment is still waiting for you. You can take it until {{deadline}}.

{{assessment_link}}

Does something keep you from it? Answer this letter, and we will help.

Kind regards,
{{company_name}} Hiring Team`,
  },
  thank_you: {
    label: 'Assessment Completed — Thank You',
    category: 'Follow-up',
    subject: 'Thank you for completing your assessment',
    body: `Hi {{candidate_name}},

Thank you for taking the {{assessment_name}} assessment. We will look at your answers shortly and get back to you.

Kind regards,
{{company_name}} Hiring Team`,
  },
  next_steps: {
    label: 'Next Steps',
    category: 'Follow-up',
    subject: 'Next Steps in Your Application — {{company_name}}',
    body: `Hi {{candidate_name}},

Thank you for completing the assessment. We have looked at your results and would like to talk with you.

When could you take a call in the coming week? Answer with a few times that suit you.

Looking forward to it,
{{company_name}} Hiring Team`,
  },
  offer: {
    label: 'Congratulations',
    category: 'Decision',
    subject: 'Congratulations, {{candidate_name}}! 🎉',
    body: `Dear {{candidate_name}},

We would like to offer you the position. Your assessment results impressed us.

The formal offer letter follows shortly.

Warm regards,
{{company_name}} Hiring Team`,
  },
  rejection: {
    label: 'Thank You',
    category: 'Decision',
    subject: 'Update on Your Application — {{company_name}}',
    body: `Dear {{candidate_name}},

Thank you for your time and your interest in us. We have decided to go on with other candidates.

Please apply again when another position fits you. We will keep your profile on file.

All the best,
{{company_name}} Hiring Team`,
  },
} as const

export type CandidateLetter = keyof typeof candidateLetters

/** What can stand in a letter, each with an example. */
export const candidateTemplateVariables = [
  { key: '{{candidate_name}}', label: 'Candidate Name', example: 'Ida' },
  { key: '{{candidate_email}}', label: 'Candidate Email', example: 'ida@example.com' },
  { key: '{{assessment_name}}', label: 'Assessment Name', example: 'Full-Stack Developer' },
  { key: '{{company_name}}', label: 'Company Name', example: 'Northwind' },
  { key: '{{duration}}', label: 'Duration (mins)', example: '45' },
  { key: '{{deadline}}', label: 'Deadline', example: 'March 15, 2026' },
  { key: '{{assessment_link}}', label: 'Assessment Link', example: 'a link to the test' },
] as const
