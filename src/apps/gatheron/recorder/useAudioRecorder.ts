/*
 * Runs one take at a time from microphone to finished file. React state holds what the screen
 * shows, while `running` holds the live objects that callbacks need without waiting for a render.
 * Each chunk goes two ways: into memory, from which the file is built at the end, and through a
 * queue of writes to the device. A lock named after the take is held meanwhile, so that other
 * windows don't offer it. `release` ends all of this, whether the recorder stopped, was reset or
 * its screen was left.
 */
import { useCallback, useEffect, useRef, useState } from 'react'
import { keepChunk, lockOf, type Take } from './takes.ts'

type RecorderState = 'idle' | 'recording' | 'paused' | 'stopped'

/** What belongs to one take while it is being recorded. */
interface Running {
  /**
   * Changed in place: `seconds` grows as the ticker runs.
   */
  take: Take
  recorder: MediaRecorder
  stream: MediaStream
  context: AudioContext
  analyser: AnalyserNode
  chunks: Blob[]
  /** What the device has still to write. */
  kept: Promise<unknown>
  ticker?: ReturnType<typeof setInterval>
  frame?: number
  /**
   * Set by `stop` alone, which tells a wanted end from a microphone that went away.
   */
  isStopping?: true
  /** Lets go of the take, so that other windows may offer it. */
  release: () => void
}

/**
 * The first type the browser supports, or an empty string; the recorder is then made without a
 * type and chooses its own.
 */
const chooseType = () =>
  ['audio/webm;codecs=opus', 'audio/webm', 'audio/mp4'].find((type) =>
    MediaRecorder.isTypeSupported(type),
  ) ?? ''

/**
 * Records the microphone. Each second goes to the device as soon as it is there, so that neither a closed window nor an
 * empty battery takes more than the last one.
 */
export function useAudioRecorder() {
  const [state, setState] = useState<RecorderState>('idle')
  const [duration, setDuration] = useState(0)
  const [audioBlob, setAudioBlob] = useState<Blob>()
  const [audioUrl, setAudioUrl] = useState<string>()
  const [error, setError] = useState<string>()
  const [audioLevel, setAudioLevel] = useState(0)
  /** The device can't keep what is recorded: only this window has it. */
  const [isUnkept, setUnkept] = useState(false)
  /** Nobody stopped it: the microphone was unplugged, or taken away. */
  const [isCutOff, setCutOff] = useState(false)
  const [take, setTake] = useState<Take>()
  const running = useRef<Running>(undefined)

  const stopCounting = useCallback((now: Running) => {
    clearInterval(now.ticker)
    if (now.frame !== undefined) cancelAnimationFrame(now.frame)
    setAudioLevel(0)
  }, [])
  // May be called more than once: the first call empties `running`, and later ones find nothing to
  // do. The lock is let go only after the writes queued by then have ended.
  const release = useCallback(() => {
    const now = running.current
    if (!now) return
    running.current = undefined
    stopCounting(now)
    for (const track of now.stream.getTracks()) track.stop()
    void now.context.close().catch(() => {})
    void now.kept.finally(now.release)
  }, [stopCounting])
  useEffect(
    () => () => {
      // The screen is left: what is recorded so far stays on the device, and is offered again.
      const now = running.current
      // Comes before `release`, which stops the tracks the recorder still listens to.
      if (now && now.recorder.state !== 'inactive') now.recorder.stop()
      release()
    },
    [release],
  )

  // Used by `start` and `resume` alike, so it carries on from the seconds already counted.
  const count = (now: Running) => {
    now.ticker = setInterval(() => {
      now.take.seconds += 1
      setDuration(now.take.seconds)
    }, 1000)
    const bins = new Uint8Array(now.analyser.frequencyBinCount)
    const measure = () => {
      now.analyser.getByteFrequencyData(bins)
      // The mean of all bins, brought to between 0 and 1: a mean of 51 gives 51 / 255 = 0.2.
      setAudioLevel(bins.reduce((sum, bin) => sum + bin, 0) / bins.length / 255)
      now.frame = requestAnimationFrame(measure)
    }
    measure()
  }

  const start = async (
    about: Omit<Take, 'id' | 'mimeType' | 'startedAt' | 'seconds'>,
    microphone = '',
  ) => {
    setError(undefined)
    setUnkept(false)
    setCutOff(false)
    let stream: MediaStream | undefined
    try {
      stream = await navigator.mediaDevices.getUserMedia({
        // One that is unplugged gives way to another.
        audio: microphone ? { deviceId: { ideal: microphone } } : true,
      })
      const context = new AudioContext()
      const analyser = context.createAnalyser()
      analyser.fftSize = 256
      // Not connected to the speakers, so nobody hears themselves.
      context.createMediaStreamSource(stream).connect(analyser)
      const mimeType = chooseType()
      const recorder = new MediaRecorder(stream, mimeType ? { mimeType } : undefined)
      const id = crypto.randomUUID()
      const ended = Promise.withResolvers<void>()
      const now: Running = {
        take: {
          ...about,
          id,
          mimeType: recorder.mimeType || 'audio/webm',
          startedAt: new Date().toISOString(),
          seconds: 0,
        },
        recorder,
        stream,
        context,
        analyser,
        chunks: [],
        kept: Promise.resolve(),
        release: ended.resolve,
      }
      // The lock lasts until `ended` is resolved, which `release` does. The request isn't awaited,
      // as it would then wait for the end of the take.
      void navigator.locks?.request(lockOf(id), () => ended.promise)
      recorder.ondataavailable = ({ data }) => {
        if (data.size === 0) return
        // `push` returns the new length, so places begin at 1 and follow the order of the sound,
        // in which they are read back.
        const place = now.chunks.push(data)
        // Queued behind the write before it. The `catch` keeps the queue going, so one lost second
        // doesn't hold up the next ones.
        now.kept = now.kept
          .then(() => keepChunk({ ...now.take }, place, data))
          .catch((reason) => {
            console.error('A second of a recording could not be kept on the device:', reason)
            setUnkept(true)
          })
      }
      recorder.onstop = () => {
        const blob = new Blob(now.chunks, { type: now.take.mimeType })
        setAudioBlob(blob)
        setAudioUrl((before) => {
          if (before) URL.revokeObjectURL(before)
          return URL.createObjectURL(blob)
        })
        setState('stopped')
        // Read here because an unplugged microphone also ends in this handler, without `stop`
        // having been called.
        setCutOff(!now.isStopping)
        // A take that ends late must not release a newer one.
        if (running.current === now) release()
      }
      running.current = now
      recorder.start(1000)
      setTake(now.take)
      setState('recording')
      setDuration(0)
      count(now)
    } catch (reason) {
      // The microphone may be open already when a later step fails; if access was refused there is
      // no stream to stop.
      for (const track of stream?.getTracks() ?? []) track.stop()
      setError(reason instanceof Error ? reason.message : 'Failed to access microphone')
      setState('idle')
    }
  }
  const pause = () => {
    const now = running.current
    if (now?.recorder.state !== 'recording') return
    now.recorder.pause()
    // Pauses don't count: ten seconds, a minute's pause and five more make 15.
    stopCounting(now)
    setState('paused')
  }
  const resume = () => {
    const now = running.current
    if (now?.recorder.state !== 'paused') return
    now.recorder.resume()
    setState('recording')
    count(now)
  }
  const stop = () => {
    const now = running.current
    if (!now || now.recorder.state === 'inactive') return
    // Set ahead of the next line, since `onstop` reads it. File, state and release all follow
    // there, once the last chunk has come in.
    now.isStopping = true
    now.recorder.stop()
    clearInterval(now.ticker)
  }
  const reset = () => {
    release()
    // The browser would otherwise hold on to the sound for as long as the page is open.
    if (audioUrl) URL.revokeObjectURL(audioUrl)
    setAudioBlob(undefined)
    setAudioUrl(undefined)
    setError(undefined)
    setDuration(0)
    setTake(undefined)
    setState('idle')
  }
  return {
    state,
    duration,
    audioBlob,
    audioUrl,
    error,
    audioLevel,
    isUnkept,
    isCutOff,
    take,
    start,
    pause,
    resume,
    stop,
    reset,
  }
}
