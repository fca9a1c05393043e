/*
 * Tells somebody what a test involves before it starts: how many questions, how much time, and
 * what is noted about them. Everything shown is derived from the visit, and the list of what is
 * noted uses the same settings, and for pastes the same function, as useSignals. The state of the
 * visit then decides the end of the page: an early one gets the opening time, a ready one the
 * button that calls onBegin. Asking for more time is offered in both cases.
 */
import { Clock3, Eye, ListChecks, Wifi } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { OutsideButton } from '#core/outside/OutsideButton.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { plural, sentenceList } from '#lib/text.ts'
import { type AskedFor, AskForTime } from './AskForTime.tsx'
import { CompanyLogo } from './CompanyLogo.tsx'
import { notesPastes } from './useSignals.ts'
import type { Visit } from './visit.ts'

/**
 * Both states share one member of Visit, so no further narrowing is needed to read its fields. It
 * has nothing to do with the Waiting in visit.ts, which holds unsent answers.
 */
export type Waiting = Extract<Visit, { state: 'ready' | 'early' }>

interface WelcomeProps {
  link?: string
  visit: Waiting
  /**
   * Shown above the button, which stays usable, so beginning can be tried again.
   */
  error?: string
  onBegin: () => Promise<unknown>
  onAsk: (asked: AskedFor) => Promise<unknown>
  /** In a view of the app, which stands in a main part already. */
  isPreview?: boolean
}

/**
 * The keys are the names of settings in visit.notes, and each text completes a sentence that
 * starts with the company “notes”. Their order here is the order in that sentence. A setting
 * without an entry would not be mentioned to the candidate.
 */
const noted: Record<string, string> = {
  tabDetection: 'when you leave this page, and for how long',
  copyPasteBlock: 'when you try to copy or paste, which is switched off',
  rightClickBlock: 'when you open a menu with the right button, which is switched off',
  fullscreenEnforce: 'when you leave the full screen',
  browserFingerprint: 'which kind of browser and device you use',
}

/** In the words of the sentence around it, which is English for everybody. */
const writeMoment = (moment: string) =>
  new Date(moment).toLocaleString(/^en\b/.test(navigator.language) ? undefined : 'en-GB', {
    dateStyle: 'long',
    timeStyle: 'short',
  })

/** What awaits somebody, before their time begins. */
export function Welcome({ link = '', visit, error, onBegin, onAsk, isPreview }: WelcomeProps) {
  const Main = isPreview ? 'div' : 'main'
  const { company, title, description, welcome, minutes, sections, expires_at, notes } = visit
  const [isBusy, setBusy] = useState(false)
  // Here a section's questions is a number, not a list as in Paper. Sections of 3 and 2 add up to
  // 5.
  const count = sections.reduce((total, { questions }) => total + questions, 0)
  // The empty array drops a setting that is off or absent, so facts holds texts alone.
  const facts = Object.entries(noted).flatMap(([name, text]) => (notes[name] ? [text] : []))
  // False when copyPasteBlock is on, whose own text already covers pasting, so pasting is never
  // listed twice.
  if (notesPastes(notes)) facts.push('when you paste a longer text')
  const isEarly = visit.state === 'early'
  return (
    <Main className="mx-auto flex min-h-dvh w-full max-w-xl flex-col justify-center px-5 py-10 text-lg">
      <p className="flex items-center gap-2.5 font-medium text-muted-foreground">
        {visit.color && (
          <span aria-hidden className="size-3 rounded-sm" style={{ background: visit.color }} />
        )}
        {visit.logo && <CompanyLogo src={visit.logo} />}
        {company}
      </p>
      <h1 className="wrap-anywhere mt-1 text-balance font-semibold text-3xl tracking-tight">
        {title}
      </h1>
      {visit.name && <p className="mt-4">Hello {visit.name},</p>}
      <p className="mt-2 whitespace-pre-wrap text-pretty">{welcome}</p>
      {description && <p className="mt-2 text-muted-foreground">{description}</p>}
      <ul className="my-7 flex flex-col gap-4">
        <Fact icon={<ListChecks aria-hidden className="size-5" />}>
          {plural(count, 'question')}
          {sections.length > 1 && `, in ${sentenceList(sections.map((section) => section.title))}`}
        </Fact>
        <Fact icon={<Clock3 aria-hidden className="size-5" />}>
          {minutes === null ? 'As much time as you need' : plural(minutes, 'minute')}. The clock
          starts when you press “Begin”
          {expires_at && `, which you can do until ${writeMoment(expires_at)}`}.
        </Fact>
        <Fact icon={<Wifi aria-hidden className="size-5" />}>
          Each answer is stored at once. If your connection breaks off, it waits on this device, and
          you can go on with the same link on another one.
        </Fact>
        <Fact icon={<Eye aria-hidden className="size-5" />}>
          {facts.length > 0
            ? `${company} gets your answers, and notes ${sentenceList(facts)}. None of this ends your test.`
            : `${company} gets your answers, and notes nothing else about you.`}
        </Fact>
      </ul>
      {error && (
        <Notice tone="destructive" className="mb-4 text-base">
          {error}
        </Notice>
      )}
      {isEarly ? (
        <Notice className="text-base">
          It opens on {writeMoment(visit.starts_at ?? '')}. Come back then with the same link.
        </Notice>
      ) : (
        <OutsideButton
          busy={isBusy}
          onClick={async () => {
            // Set before the call, so that the button shows as busy from the press on.
            setBusy(true)
            // Clears the busy state after a failure as well. It passes a rejection on rather than
            // handling it: the text for a failure reaches this page through the error prop.
            await onBegin().finally(() => setBusy(false))
          }}
        >
          Begin
        </OutsideButton>
      )}
      <AskForTime link={link} request={visit.request} onAsk={onAsk} />
    </Main>
  )
}

const Fact = ({ icon, children }: { icon: ReactNode; children: ReactNode }) => (
  <li className="flex gap-3">
    <span className="mt-1 shrink-0 text-primary">{icon}</span>
    <span className="text-pretty">{children}</span>
  </li>
)
