/*
 * Renders a campaign to HTML for a chosen device, mail program and colour mode, and shows it in a
 * sandboxed frame. The same HTML string is then checked for accessibility and handed to the saved
 * previews, so the frame, the score and a stored snapshot agree. Any change to the campaign or the
 * three choices runs that chain again.
 */
import { Moon } from 'lucide-react'
import { useDeferredValue, useMemo, useState } from 'react'
import { publicFileAddress } from '#core/files/publicFileAddress.ts'
import { Bar } from '#core/ui/Bar.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { fillIn } from '#lib/fillIn.ts'
import { usualTexts } from '#lib/marketing/emailBlocks.ts'
import { renderEmailHtml } from '#lib/marketing/emailHtml.ts'
import {
  checkEmailAccessibility,
  previewClients,
  previewDevices,
} from '#lib/marketing/emailPreview.ts'
import { optionsOf } from '#lib/optionsOf.ts'
import type { Campaign } from '../records/campaigns.ts'
import { SavedPreviews } from './SavedPreviews.tsx'

/** The email as a device, a mail program and dark mode would show it, and what would keep people from reading it. */
export function EmailPreview({ campaign }: { campaign: Campaign }) {
  const [device, setDevice] = useState('desktop')
  const [client, setClient] = useState('gmail')
  const [isDark, setDark] = useState(false)
  // Lets React put off the costly rendering while someone types: the preview may lag a moment
  // behind the text, but the input stays quick.
  const shown = useDeferredValue(campaign)
  // Rendering comes first, then file addresses are made public, and the placeholders are filled in
  // last. Sample values stand in for a real reader. The texts from the content are spread after
  // them, so they win where a name occurs in both.
  const html = useMemo(
    () =>
      fillIn(publicFileAddress(renderEmailHtml(shown, device, client, isDark)), {
        first_name: 'Alex',
        last_name: 'Morgan',
        email: 'alex@example.com',
        ...usualTexts(shown.content),
      }),
    [shown, device, client, isDark],
  )
  // Depends on the finished HTML alone, so a render that leaves the string unchanged doesn't
  // repeat the check.
  const { score, issues } = useMemo(() => checkEmailAccessibility(html), [html])
  // The empty sandbox attribute applies every restriction: scripts in the email don't run, and the
  // frame counts as a foreign origin that can't reach this page. The score colours the bar, with
  // 80 and above as success, 50 to 79 as warning and anything lower as destructive. The issues are
  // cast to never only to satisfy the type of the snapshot's field; the cast changes nothing at
  // run time.
  return (
    <section aria-label="Preview" className="flex flex-col gap-3">
      <div className="flex flex-wrap items-center gap-2">
        <Select
          aria-label="Device"
          className="w-32"
          value={device}
          onValueChange={setDevice}
          options={optionsOf(previewDevices)}
        />
        <Select
          aria-label="Mail program"
          className="w-36"
          value={client}
          onValueChange={setClient}
          options={optionsOf(previewClients)}
        />
        <Switch
          checked={isDark}
          onCheckedChange={setDark}
          label={
            <span className="flex items-center gap-1">
              <Moon aria-hidden className="size-3.5" /> Dark
            </span>
          }
        />
      </div>
      <iframe
        title="How the email will look"
        // Neither scripts nor anything else of the page.
        sandbox=""
        srcDoc={html}
        className="h-[60vh] w-full rounded-lg border bg-white"
      />
      <div>
        <p className="mb-1 flex justify-between text-xs">
          <span>Accessibility</span>
          <span className="tabular-nums">{score} of 100</span>
        </p>
        <Bar
          fraction={score / 100}
          color={
            score >= 80 ? 'var(--success)' : score >= 50 ? 'var(--warning)' : 'var(--destructive)'
          }
        />
        <ul className="mt-2 list-disc pl-4 text-muted-foreground text-xs">
          {issues.map(({ rule, message }) => (
            <li key={rule}>{message}</li>
          ))}
        </ul>
      </div>
      <SavedPreviews
        campaign={campaign}
        shown={{
          device,
          client,
          dark_mode: isDark,
          html_snapshot: html,
          accessibility_score: score,
          accessibility_issues: issues as never,
        }}
      />
    </section>
  )
}
