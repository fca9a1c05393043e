/**
 * Builds the first HTML of a transactional mail from a small table of texts, looked up by slug.
 * The double-braced names are plain text to JavaScript and stay in the result as placeholders.
 * Texts go into the markup unescaped, which is what lets a paragraph hold its own strong tags.
 */
const starters: Record<
  string,
  { heading: string; paragraphs: string[]; button?: { label: string; link: string } } | undefined
> = {
  welcome: {
    heading: 'Welcome to {{app_name}}! 🎉',
    paragraphs: [
      'Hi {{first_name}},',
      "We're thrilled to have you on board. Get started by exploring your dashboard.",
    ],
    button: { label: 'Get Started', link: '{{login_url}}' },
  },
  'password-reset': {
    heading: 'Reset Your Password',
    paragraphs: [
      'Hi {{first_name}},',
      'We received a request to reset your password. Click below to set a new one. This link expires in {{expires_in}}.',
    ],
    button: { label: 'Reset Password', link: '{{reset_url}}' },
  },
  'order-confirmation': {
    heading: 'Order Confirmed ✅',
    paragraphs: [
      'Your order <strong>#{{order_id}}</strong> has been confirmed.',
      'Total: <strong>{{total}}</strong>',
    ],
  },
}

/** What the template of a receipt, a welcome or any other single mail begins with. */
export function transactionalStarterHtml(slug: string): string {
  // A slug without an entry gets a neutral heading and one paragraph, and no button.
  const { heading, paragraphs, button } = starters[slug] ?? {
    heading: 'Email Template',
    paragraphs: ['Your content here.'],
  }
  // Without a button an empty list is spread, so the join below adds no blank line for it.
  const body = [
    `<h1 style="margin:0 0 24px;font-size:28px;line-height:1.25;color:#111827">${heading}</h1>`,
    ...paragraphs.map(
      (text) =>
        `<p style="margin:0 0 16px;font-size:16px;line-height:1.6;color:#4b5563">${text}</p>`,
    ),
    ...(button
      ? [
          `<p style="margin:24px 0 0"><a href="${button.link}" style="display:inline-block;padding:12px 24px;border-radius:8px;background:#e11d48;color:#ffffff;font-weight:bold;text-decoration:none">${button.label}</a></p>`,
        ]
      : []),
  ]
  // Styles sit on the elements themselves because mail clients often drop style sheets.
  return `<div style="max-width:600px;margin:0 auto;padding:40px 20px;font-family:-apple-system,BlinkMacSystemFont,'Segoe UI',Roboto,sans-serif">
  ${body.join('\n  ')}
</div>`
}
