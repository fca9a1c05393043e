const load = () => import('mediabunny')

/** Has at hand what `wholeFile` needs: by the end of a meeting, the connection may be gone. */
export const prepareWholeFile = () => void load().catch(() => {})

/**
 * A recording as a file in which one can jump, with its length: what a browser records has neither. What can't be read is
 * given back as it came.
 */
export async function wholeFile(recorded: Blob): Promise<{ file: Blob; seconds?: number }> {
  const {
    ALL_FORMATS,
    BlobSource,
    BufferTarget,
    Conversion,
    Input,
    Mp4OutputFormat,
    Output,
    WebMOutputFormat,
  } = await load()
  try {
    const input = new Input({ source: new BlobSource(recorded), formats: ALL_FORMATS })
    const seconds = await input.computeDuration()
    // Only what browsers record needs to be written anew.
    if (!/^audio\/(webm|mp4)/.test(recorded.type)) return { file: recorded, seconds }
    const format = recorded.type.startsWith('audio/mp4')
      ? new Mp4OutputFormat()
      : new WebMOutputFormat()
    const output = new Output({ format, target: new BufferTarget() })
    const conversion = await Conversion.init({ input, output, showWarnings: false })
    if (!conversion.isValid) return { file: recorded, seconds }
    await conversion.execute()
    const { buffer } = output.target
    return { file: buffer ? new Blob([buffer], { type: recorded.type }) : recorded, seconds }
  } catch (error) {
    console.error('The length of a recording could not be read:', error)
    return { file: recorded }
  }
}
