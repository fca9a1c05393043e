import { readObject, readText } from '#lib/read.ts'
import { usePicture } from './usePicture.ts'

/** What a question shows beside its text, for whoever judges the answers. */
export function QuestionPicture({ content }: { content: unknown }) {
  const { image, alt } = readObject(content)
  const url = usePicture(readText(image, ''))
  return (
    url && (
      <img
        src={url}
        alt={readText(alt, '') || 'The picture that this question is about'}
        className="max-h-72 max-w-full self-start rounded-md border object-contain"
      />
    )
  )
}
