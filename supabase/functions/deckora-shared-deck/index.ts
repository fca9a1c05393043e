/*
 * Serves a shared presentation to whoever holds its link, after storing a comment if the request
 * brings one. The link is opened from its token, and one bound to an address also needs a session
 * for that same link. The deck then comes through the service client and is cut down on its way
 * out: elements off the slide and the source data of diagrams are dropped, and picture addresses
 * are signed or emptied. One recursive walk does this for nested elements, too.
 */
import { z } from 'zod'
import { isObject, readList, readNumber, readObject, readText } from '#lib/read.ts'
import { placedIn, type TurnedBox } from '#lib/shapes/box.ts'
import { isOnSlide } from '#lib/slides/isOnSlide.ts'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { objectStoreOf } from '../_shared/files/objectStoreOf.ts'
import { presign } from '../_shared/files/presign.ts'
import { isFileOf, storedPath } from '../_shared/files/storedPath.ts'
import { type OutsideLink, openLink } from '../_shared/outside/links.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { visitor } from '../_shared/outside/visitor.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'

export const body = z.object({
  token: z.string().max(200),
  /** Something to say about a slide, for whoever may. */
  comment: z
    .object({ slideId: z.uuid(), content: z.string().trim().min(1).max(10_000) })
    .optional(),
})

interface DeckLink extends OutsideLink {
  presentation_id: string
  email: string | null
  permission: string
}

/**
 * In seconds: 6 * 3600 = 21,600. A page left open for longer has to load the deck again to get
 * picture addresses that still work.
 */
const lifetime = 6 * 3600

const boxOf = ({ x, y, width, height, rotation }: Record<string, unknown>): TurnedBox => ({
  x: readNumber(x, 0),
  y: readNumber(y, 0),
  width: readNumber(width, 0),
  height: readNumber(height, 0),
  rotation: readNumber(rotation, 0),
})

/**
 * A deck for whoever has its link: what is seen on its slides, and of their pictures those in the deck's own folder. A link for one person
 * opens once they proved their address.
 */
export default openToOutsiders(async (request, host) => {
  const { token, comment } = await readBody(request, body)
  const link = await openLink<DeckLink>(host, 'deck', token)
  // A link without an address skips this, and its token alone opens the deck.
  if (link.email) {
    const session = await visitor<DeckLink>(request, host, 'deck')
    // A session counts for one link. Somebody who proved their address for another deck is asked
    // to do so again.
    if (session.id !== link.id) {
      throw new Refusal(401, 'unauthorized', 'Please verify your email again.')
    }
  }
  const service = asService(host)
  if (comment) {
    // Both conditions are needed: a link without an address takes no comments even where its
    // permission says 'comment'. Keep mayComment in the reply in step with this.
    if (!link.email || link.permission !== 'comment') {
      throw new Refusal(403, 'forbidden', 'This link shows the slides and takes no comments.')
    }
    dataOf(
      await service.rpc('deckora_comment_by_link', {
        p_share_id: link.id,
        p_slide_id: comment.slideId,
        p_content: comment.content,
      }),
    )
  }
  const found = dataOf(
    await service.rpc('deckora_shown_deck', { p_presentation_id: link.presentation_id }),
  )
  if (!found) throw new Refusal(404, 'not_found', 'This presentation is no longer shown.')
  const { id, workspace_id, title, company, theme, slides } = readObject(found)
  const workspaceId = readText(workspace_id, '')
  // The slash at the end matters for the startsWith below: without it, a folder whose name merely
  // begins with this id would match, too.
  const folder = `${workspaceId}/deckora/images/${readText(id, '')}/`
  const store = objectStoreOf(host)
  // Gives a signed address for a file in the deck's folder and an empty string for any other
  // stored file. Where storedPath finds no path, an embedded data:image/ address stays as it is
  // and everything else becomes empty.
  const sign = (address: unknown) => {
    const path = storedPath(readText(address, ''))
    if (!path) return readText(address, '').startsWith('data:image/') ? address : ''
    // A slide can name any file, also one that whoever made it may not open.
    return isFileOf(workspaceId, path) && path.startsWith(folder)
      ? presign(store, { method: 'GET', path, expiresIn: lifetime })
      : ''
  }
  // Takes a parent's box as within, so that children are judged by where they end up on the slide.
  // The placed box is handed down, not the element's own, which makes groups within groups add up.
  // An element that is dropped takes its children with it.
  const shown = (elements: unknown, within?: TurnedBox): object[] =>
    readList(elements).flatMap((element) => {
      const { content, ...rest } = readObject(element)
      const own = boxOf(rest)
      const place = within ? placedIn(within, own) : own
      // A connector is drawn where its two ends are.
      if (rest.type !== 'connector' && !isOnSlide(place)) return []
      if (!isObject(content)) return [rest]
      // Beside its drawing, a diagram keeps all the data that it was made from.
      const { dataSource: _, ...seen } = content
      // Spread after the rest of the content below, so that the signed src and the filtered
      // children replace the stored ones. In the other order the raw values would go out.
      const more = {
        ...('src' in content && { src: sign(content.src) }),
        ...(Array.isArray(content.children) && { children: shown(content.children, place) }),
      }
      return [{ ...rest, content: { ...seen, ...more } }]
    })
  return reply({
    title: readText(title, ''),
    company: readText(company, ''),
    theme: readObject(theme),
    mayComment: link.email !== null && link.permission === 'comment',
    slides: readList(slides).map((slide) => {
      const { elements, background, ...rest } = readObject(slide)
      // A background that is no object is left out. One of another type than 'image' goes out
      // unchanged.
      const ground = isObject(background) ? background : undefined
      return {
        ...rest,
        elements: shown(elements),
        background: ground?.type === 'image' ? { ...ground, value: sign(ground.value) } : ground,
      }
    }),
  })
})
