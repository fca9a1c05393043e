import type { ReactNode } from 'react'
import { sampleMessage } from '#lib/sampleMessage.ts'

interface WebhookGuideProps {
  /** What this app adds: what its "data" holds. */
  children?: ReactNode
}

/** How a receiver reads what webhooks tell it, and knows that it comes from here. */
export function WebhookGuide({ children }: WebhookGuideProps) {
  const { secret, body, signature } = sampleMessage
  return (
    <div className="flex flex-col gap-2 text-muted-foreground">
      <p>
        A message is a POST with “event”, “id” and “data”. {children} The header X-Webhook-Signature
        reads t=TIME,v1=HEX: the HMAC-SHA256 of the time, a full stop and the body, made with the
        webhook’s secret. Any answer from 200 to 299 counts as received; without one, the message
        comes again for about 18 hours, with the same “id”.
      </p>
      <details>
        <summary className="cursor-pointer">A sample to try your receiver with</summary>
        {/* biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be reachable by keyboard. */}
        <pre tabIndex={0} className="mt-2 overflow-x-auto rounded-md bg-accent px-3 py-2 text-xs">
          {`Secret: ${secret}\nX-Webhook-Signature: ${signature}\n\n${body}`}
        </pre>
      </details>
    </div>
  )
}
