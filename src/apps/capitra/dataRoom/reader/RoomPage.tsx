/*
 * Renders the page that an investor gets by following their link, with the token in the address as
 * the only key to it. SharedView fetches the room first and hands it to OpenRoom, which keeps its
 * own copy from then on. That copy is replaced whole by each answer from the same outside
 * function, either on coming back to the tab or after requesting a document. What each document
 * offers follows from its flags: open ones can be read, asked ones wait, and the rest can be
 * requested.
 */
import { Clock, Download, Eye, LockKeyhole } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useParams } from 'react-router'
import { pageSettings } from '#core/data/pageSettings.ts'
import { callOutside } from '#core/outside/callOutside.ts'
import { SharedView } from '#core/outside/SharedView.tsx'
import { Button, buttonClass } from '#core/ui/Button.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { formatFileSize } from '#lib/fileSize.ts'
import {
  documentCategories,
  type RoomPage as Room,
  type RoomDocument,
} from '#lib/fundraising/room.ts'

/** The data room for the investor whose link it is. */
export default function RoomPage() {
  // An address without a token gives an empty string rather than undefined, so everything below
  // can rely on text.
  const { token = '' } = useParams()
  return (
    <SharedView<Room>
      from="capitra-room"
      link={{ token }}
      noun="data room"
      titleOf={(room) => (room ? `${room.company}: data room` : 'Data room')}
    >
      {(room) => <OpenRoom first={room} token={token} />}
    </SharedView>
  )
}

/**
 * The room already fetched only seeds the state. A later change of `first` is not taken over;
 * updates come through the two calls to the outside function below.
 */
function OpenRoom({ first, token }: { first: Room; token: string }) {
  const [room, setRoom] = useState(first)
  // Holds the message of the last failed request only. A failed refresh in the background does not
  // set it.
  const [failure, setFailure] = useState<string>()
  // Whoever asked for a document comes back to see whether it is open.
  useEffect(() => {
    // The browser fires visibilitychange on leaving the tab as well as on returning, so the hidden
    // case is skipped and only a return fetches. If that fetch fails, the empty handler keeps the
    // room on screen as it was, since the reader did not ask for anything.
    const look = () => {
      if (document.visibilityState !== 'visible') return
      callOutside<Room>('capitra-room', { body: { token } }).then(setRoom, () => {})
    }
    // Must be the same function object that the cleanup removes, or each new token would leave an
    // old listener behind that goes on asking with the old token.
    document.addEventListener('visibilitychange', look)
    return () => document.removeEventListener('visibilitychange', look)
  }, [token])
  // The parameter `document` hides the browser's global of that name in here, and so does the one
  // in the list further down. The effect above needs the global, so the names must not be mixed
  // when code moves between them.
  const ask = async (document: RoomDocument) => {
    setFailure(undefined)
    try {
      // The answer to a request is the whole room again, not just the one document. Setting it
      // swaps the button for "Asked for", or for the open link, without a second fetch.
      setRoom(await callOutside<Room>('capitra-room', { body: { token, ask: document.id } }))
    } catch (error) {
      // Falls back to the general sentence in two cases: something other than an Error was thrown,
      // or the Error has an empty message.
      setFailure((error instanceof Error && error.message) || 'That did not work. Try again.')
    }
  }
  // A plain link cannot send a body or headers as callOutside can, so token and document id travel
  // in the address. `more` is appended as it is and must start with "&": the download link passes
  // "&save=1". Watermarked documents are offered without that link.
  const addressOf = ({ id }: RoomDocument, more = '') =>
    `${pageSettings().url}/functions/v1/capitra-room?token=${token}&document=${id}${more}`
  // Groups appear in the order in which their category first turns up, and documents keep their
  // order within a group. Categories a, b, a give two sections: a with the first and third
  // document, then b. An empty room gives no sections, and the sentence about nothing to read
  // stands alone.
  const sections = [...Map.groupBy(room.documents, ({ category }) => category)]
  return (
    <main className="mx-auto flex min-h-dvh w-full max-w-3xl flex-col gap-8 px-5 py-10">
      <header>
        <p className="text-muted-foreground">{room.round}</p>
        <h1 className="text-balance font-semibold text-3xl tracking-tight">{room.company}</h1>
        <p className="mt-2 text-muted-foreground">
          For {room.reader}. Please keep this link to yourself.
        </p>
      </header>
      {failure && <Notice tone="destructive">{failure}</Notice>}
      {room.documents.length === 0 && (
        <p className="text-lg text-muted-foreground">
          There is nothing to read here yet. {room.company} will tell you when there is.
        </p>
      )}
      {sections.map(([category, documents]) => (
        <section key={category} className="flex flex-col gap-2">
          <h2 className="font-medium text-lg">
            {documentCategories[category as keyof typeof documentCategories] ?? category}
          </h2>
          <ul className="for-thumbs divide-y rounded-lg border bg-card">
            {documents.map((document) => (
              <li key={document.id} className="flex flex-wrap items-center gap-3 px-4 py-3">
                <div className="min-w-0 flex-1 basis-52">
                  <p className="wrap-anywhere font-medium">{document.name}</p>
                  <p className="text-muted-foreground text-sm">
                    {formatFileSize(document.size)}
                    {document.version > 1 && ` · version ${document.version}`}
                    {document.access === 'watermarked' && ' · carries your name'}
                  </p>
                </div>
                {document.is_open ? (
                  <>
                    <a
                      href={addressOf(document)}
                      target="_blank"
                      rel="noopener"
                      aria-label={`Open ${document.name}`}
                      className={buttonClass('outline')}
                    >
                      <Eye aria-hidden /> Open
                    </a>
                    {document.access !== 'watermarked' && (
                      <a
                        href={addressOf(document, '&save=1')}
                        target="_blank"
                        rel="noopener"
                        aria-label={`Save ${document.name}`}
                        className={buttonClass('ghost', 'icon')}
                      >
                        <Download aria-hidden />
                      </a>
                    )}
                  </>
                ) : document.is_asked ? (
                  <p className="flex items-center gap-1.5 text-muted-foreground">
                    <Clock aria-hidden className="size-4" /> Asked for
                  </p>
                ) : (
                  <Button
                    variant="outline"
                    aria-label={`Request ${document.name}`}
                    onClick={() => ask(document)}
                  >
                    <LockKeyhole aria-hidden /> Request
                  </Button>
                )}
              </li>
            ))}
          </ul>
        </section>
      ))}
    </main>
  )
}
