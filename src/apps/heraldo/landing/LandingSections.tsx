/*
 * Draws the sections of a landing page, for visitors and for the editor's preview alike. Each
 * section is drawn by its type, from texts, a button and a picture prepared in the same way for
 * all types. The preview differs in three things: buttons lead nowhere, a missing form leaves a
 * hint, and the sign-up form is told that it is one.
 */
import { publicFileAddress } from '#core/files/publicFileAddress.ts'
import { linkOf } from '#lib/marketing/emailHtml.ts'
import { readText } from '#lib/read.ts'
import { SignUpForm } from '../forms/SignUpForm.tsx'
import type { OpenForm } from '../forms/signUp.ts'
import { itemsOf, type LandingSection } from './sections.ts'

interface LandingSectionsProps {
  sections: readonly LandingSection[]
  forms: readonly OpenForm[]
  /**
   * Handed to the sign-up form as its page code; the preview gives none.
   */
  code?: string
  isPreview?: boolean
}

/** A landing page as its visitors see it: whatever was written is text, and links lead to the web or to mail. */
export function LandingSections({ sections, ...others }: LandingSectionsProps) {
  // A section that draws nothing, such as a form that isn't found, leaves an empty wrapper. Hiding
  // it keeps the column from showing a double gap there.
  return (
    <div className="@container mx-auto flex max-w-4xl hyphens-auto wrap-anywhere flex-col gap-16 px-6 py-14">
      {sections.map((section) => (
        <div key={section.id} dir="auto" className="empty:hidden">
          <Section section={section} {...others} />
        </div>
      ))}
    </div>
  )
}

type SectionProps = Omit<LandingSectionsProps, 'sections'> & { section: LandingSection }

function Section({ section: { type, content }, forms, code, isPreview }: SectionProps) {
  // Anything that isn't text, or is only spaces, counts as not said.
  const said = (key: string) => readText(content[key], '').trim()
  // The address passes through linkOf before it is made into a file address, so pictures obey the
  // same rule as links.
  const picture = publicFileAddress(linkOf(content.image))
  const link = linkOf(content.url)
  const button = said('button') && (link || isPreview) && (
    <a
      href={isPreview ? undefined : link}
      className="inline-flex h-12 w-fit items-center rounded-xl bg-primary-fill px-6 font-medium text-lg text-white"
    >
      {said('button')}
    </a>
  )
  // Only a picture section has a text that describes the picture. Elsewhere the text already
  // stands beside it, so an empty alt lets screen readers pass over the image.
  const image = picture && (
    <img src={picture} alt={type === 'image' ? said('text') : ''} className="w-full rounded-2xl" />
  )
  switch (type) {
    case 'hero':
      return (
        <header className="flex flex-col items-center gap-5 text-center">
          <h1 className="text-balance font-semibold text-4xl @2xl:text-5xl tracking-tight">
            {said('heading')}
          </h1>
          <p className="max-w-xl whitespace-pre-line text-pretty text-muted-foreground text-xl">
            {said('text')}
          </p>
          {button}
          {image}
        </header>
      )
    case 'features':
      return (
        <section>
          <h2 className="text-center font-semibold text-2xl">{said('heading')}</h2>
          <ul className="mt-6 grid grid-cols-1 gap-6 @2xl:grid-cols-3">
            {itemsOf(content).map(({ title, text }, place) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: points have only their place.
              <li key={place} className="rounded-2xl border p-5">
                <h3 className="font-medium text-lg">{title}</h3>
                <p className="mt-1 whitespace-pre-line text-lg text-muted-foreground">{text}</p>
              </li>
            ))}
          </ul>
        </section>
      )
    case 'cta':
      return (
        <section className="flex flex-col items-center gap-5 rounded-3xl bg-accent px-6 py-12 text-center">
          <h2 className="text-balance font-semibold text-2xl">{said('heading')}</h2>
          {button}
        </section>
      )
    case 'quote':
      return (
        <blockquote className="text-center">
          <p className="text-balance text-2xl">“{said('text')}”</p>
          <footer className="mt-3 text-lg text-muted-foreground">{said('heading')}</footer>
        </blockquote>
      )
    case 'image':
      return <figure>{image}</figure>
    case 'form': {
      // The stored id may point to a form that is no longer among those given. Visitors then see
      // nothing, and the editor sees what to do.
      const form = forms.find(({ id }) => id === content.form_id)
      return form ? (
        <section className="mx-auto w-full max-w-md rounded-3xl border p-6">
          <SignUpForm form={form} pageCode={code} isPreview={isPreview} />
        </section>
      ) : isPreview ? (
        <p className="text-center text-muted-foreground">Choose a form that is online.</p>
      ) : null
    }
    // Serves “text” and also types that have no case of their own, so their heading and text still
    // reach visitors.
    default:
      return (
        <section>
          {said('heading') && <h2 className="font-semibold text-2xl">{said('heading')}</h2>}
          <p className="mt-2 whitespace-pre-line text-lg">{said('text')}</p>
        </section>
      )
  }
}
