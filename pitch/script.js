// @ts-check
/**
 * Makes the deck navigable: fits each slide into the window, follows the current one, and runs the rail, the
 * download menu, the appendix, the immersive view and the video lightbox. One classic file, since browsers refuse
 * modules from a local one. Everything is found by the names in the markup.
 */
;(() => {
  const SIDEBAR_STORAGE_KEY = 'orvane-pitch-sidebar-collapsed'
  const IS_FILE_ORIGIN = location.protocol === 'file:' || location.origin === 'null'
  /** Where the videos are. */
  const VIDEO_EMBED = 'https://www.youtube.com/embed/'
  const VIDEO_PAGE = 'https://www.youtube.com/watch'
  const VIDEO_IMAGES = 'https://i.ytimg.com/vi/'

  /** @type {(selector: string) => HTMLElement | null} */
  const one = (selector) => document.querySelector(selector)
  /** @type {(selector: string) => HTMLElement[]} */
  const all = (selector) =>
    [...document.querySelectorAll(selector)].map((found) => /** @type {HTMLElement} */ (found))

  const deck = document.getElementById('deck')
  const slides = all('.slide')
  if (!deck || slides.length === 0) return
  const { body } = document
  const progressBar = one('.progress-bar')
  const chapterList = one('.chapter-list')
  const sidebarToggle = one('.sidebar-toggle')
  const fullscreenToggle = one('.fullscreen-toggle')
  const downloadMenu = one('[data-download-menu]')
  const downloadToggle = one('.download-toggle')
  const downloadPanel = one('.download-menu__panel')
  const appendixToggle = one('.appendix-toggle')
  const appendixPanel = one('.appendix-panel')
  const lightbox = document.getElementById('video-lightbox')
  const lightboxPlayer = document.getElementById('video-lightbox-player')
  const lightboxTitle = document.getElementById('video-lightbox-title')
  const narrow = matchMedia('(max-width: 900px)')

  let current = 0
  let isAppendixOpen = false
  /** @type {HTMLButtonElement[]} */
  let chapterButtons = []
  let pendingFit = 0
  /** @type {Element | null} */
  let focusedBefore = null
  let touchStart = 0

  // ---------------------------------------------------------------- fitting

  function fitSlideShells() {
    pendingFit = 0
    for (const slide of slides) {
      const shell = /** @type {HTMLElement | null} */ (slide.querySelector('.slide-shell'))
      if (!shell) continue
      // Measured at its natural size.
      shell.style.setProperty('--fit-scale', '1')
      if (narrow.matches) continue
      const style = getComputedStyle(slide)
      const inset = (/** @type {string} */ side) =>
        Number.parseFloat(style.getPropertyValue(`padding-${side}`)) || 0
      const height = slide.clientHeight - inset('top') - inset('bottom')
      const width = slide.clientWidth - inset('left') - inset('right')
      const { scrollHeight, scrollWidth } = shell
      if (!height || !width || !scrollHeight || !scrollWidth) continue
      const scale = Math.min(1, height / scrollHeight, width / scrollWidth)
      shell.style.setProperty('--fit-scale', (scale > 0.985 ? 1 : scale).toFixed(3))
    }
  }

  function scheduleFitSlideShells() {
    cancelAnimationFrame(pendingFit)
    pendingFit = requestAnimationFrame(fitSlideShells)
  }

  // ---------------------------------------------------------------- the current slide

  /** @param {number} index */
  function updateProgress(index) {
    const share = slides.length > 1 ? (index / (slides.length - 1)) * 100 : 0
    if (progressBar) progressBar.style.width = `${share}%`
  }

  /** @param {number} index */
  function updateActiveSlide(index) {
    current = index
    for (const [at, slide] of slides.entries()) slide.classList.toggle('is-active', at === index)
    for (const [at, button] of chapterButtons.entries()) {
      button.classList.toggle('is-active', at === index)
      button.setAttribute('aria-current', String(at === index))
    }
    updateProgress(index)
    scheduleFitSlideShells()
  }

  /** @param {number} index */
  const scrollToSlide = (index) =>
    slides[Math.max(0, Math.min(slides.length - 1, index))]?.scrollIntoView({
      behavior: 'smooth',
      block: 'start',
    })

  function buildChapterRail() {
    if (!chapterList) return
    const items = document.createDocumentFragment()
    chapterButtons = slides.map((slide, index) => {
      const position = index + 1
      const button = document.createElement('button')
      button.type = 'button'
      const number = document.createElement('span')
      number.className = 'chapter-list__index'
      number.textContent = String(position).padStart(2, '0')
      const label = document.createElement('span')
      label.className = 'chapter-list__label'
      label.textContent = slide.dataset.label || `Slide ${position}`
      button.append(number, label)
      button.addEventListener('click', () => scrollToSlide(index))
      const item = document.createElement('li')
      item.append(button)
      items.append(item)
      return button
    })
    chapterList.append(items)
  }

  // ---------------------------------------------------------------- figures

  /** @param {HTMLElement} figure */
  function animateCount(figure) {
    if (figure.dataset.counted === 'true') return
    figure.dataset.counted = 'true'
    const { count, decimals, prefix = '', suffix = '' } = figure.dataset
    const target = Number(count)
    const digits = Number(decimals ?? 0)
    const start = performance.now()
    const write = (/** @type {number} */ value) => {
      const text = value.toLocaleString(undefined, {
        minimumFractionDigits: digits,
        maximumFractionDigits: digits,
      })
      figure.textContent = prefix + text + suffix
    }
    if (matchMedia('(prefers-reduced-motion: reduce)').matches) {
      write(target)
      return
    }
    const step = (/** @type {number} */ now) => {
      const progress = Math.max(0, Math.min(1, (now - start) / 1400))
      if (progress === 1) {
        write(target)
        return
      }
      write(target * (1 - (1 - progress) ** 3))
      requestAnimationFrame(step)
    }
    requestAnimationFrame(step)
  }

  // ---------------------------------------------------------------- download menu

  let isMenuOpen = false

  function openDownloadMenu() {
    if (!downloadPanel) return
    isMenuOpen = true
    downloadPanel.hidden = false
    requestAnimationFrame(() => {
      if (isMenuOpen) downloadPanel.dataset.open = 'true'
    })
    downloadToggle?.setAttribute('aria-expanded', 'true')
  }

  function closeDownloadMenu() {
    if (!downloadPanel) return
    isMenuOpen = false
    delete downloadPanel.dataset.open
    downloadToggle?.setAttribute('aria-expanded', 'false')
    setTimeout(() => {
      if (!isMenuOpen) downloadPanel.hidden = true
    }, 200)
  }

  downloadToggle?.addEventListener('click', (event) => {
    event.stopPropagation()
    if (isMenuOpen) closeDownloadMenu()
    else openDownloadMenu()
  })
  for (const item of all('.download-menu__item')) item.addEventListener('click', closeDownloadMenu)
  document.addEventListener('click', ({ target }) => {
    if (isMenuOpen && !downloadMenu?.contains(/** @type {Node} */ (target))) closeDownloadMenu()
  })

  // ---------------------------------------------------------------- appendix

  function openAppendix() {
    if (!appendixPanel || isAppendixOpen) return
    isAppendixOpen = true
    appendixPanel.hidden = false
    body.classList.add('appendix-open')
    appendixToggle?.setAttribute('aria-expanded', 'true')
    requestAnimationFrame(() => appendixPanel.classList.add('is-open'))
  }

  function closeAppendix() {
    if (!appendixPanel || !isAppendixOpen) return
    isAppendixOpen = false
    appendixPanel.classList.remove('is-open')
    body.classList.remove('appendix-open')
    appendixToggle?.setAttribute('aria-expanded', 'false')
    setTimeout(() => {
      if (!isAppendixOpen) appendixPanel.hidden = true
    }, 220)
  }

  // ---------------------------------------------------------------- rail and immersive view

  /**
   * @param {HTMLElement | null} button
   * @param {string} name
   * @param {string} title
   * @param {string} text
   */
  function nameButton(button, name, title, text) {
    if (!button) return
    button.setAttribute('aria-label', name)
    button.title = title
    const label = button.querySelector('[class$="__label"]')
    if (label) label.textContent = text
  }

  /** @param {boolean} isHidden */
  function applySidebarCollapsed(isHidden) {
    body.classList.toggle('sidebar-collapsed', isHidden)
    sidebarToggle?.setAttribute('aria-expanded', String(!isHidden))
    const name = isHidden ? 'Show sidebar' : 'Hide sidebar'
    nameButton(sidebarToggle, name, name, isHidden ? 'Show Sidebar' : 'Hide Sidebar')
    // The slides have more room, or less.
    scheduleFitSlideShells()
  }

  function updateFullscreenButton() {
    const isFull = Boolean(document.fullscreenElement)
    body.classList.toggle('is-fullscreen', isFull)
    const name = isFull ? 'Exit immersive view' : 'Enter immersive view'
    const title = isFull ? 'Exit Immersive View' : 'Immersive View'
    nameButton(fullscreenToggle, name, title, title)
  }

  async function toggleFullscreen() {
    try {
      if (document.fullscreenElement) await document.exitFullscreen()
      else await document.documentElement.requestFullscreen()
    } catch (error) {
      console.error('Fullscreen action failed', error)
    }
  }

  // ---------------------------------------------------------------- videos

  /**
   * @param {string} id
   * @param {string} title
   */
  function buildYoutubeFallback(id, title) {
    const video = encodeURIComponent(id)
    const link = document.createElement('a')
    link.className = 'video-lightbox__fallback'
    link.href = `${VIDEO_PAGE}?v=${video}`
    link.target = '_blank'
    link.rel = 'noopener noreferrer'
    link.setAttribute('aria-label', `Watch ${title || 'video'} on YouTube`)
    const image = document.createElement('img')
    image.className = 'video-lightbox__thumb'
    image.alt = ''
    image.src = `${VIDEO_IMAGES}${video}/maxresdefault.jpg`
    image.addEventListener(
      'error',
      () => {
        image.src = `${VIDEO_IMAGES}${video}/hqdefault.jpg`
      },
      { once: true },
    )
    const overlay = document.createElement('span')
    overlay.className = 'video-lightbox__fallback-overlay'
    overlay.innerHTML = `
      <svg viewBox="0 0 64 64" width="64" height="64" aria-hidden="true">
        <circle cx="32" cy="32" r="30" fill="rgba(4,6,10,.6)" stroke="rgba(255,255,255,.7)" stroke-width="2" />
        <path d="M26 21v22l18-11z" fill="#fff" />
      </svg>
      <b>Watch on YouTube</b>
      <small>Embedded playback isn't available when this file is opened locally.</small>`
    link.append(image, overlay)
    return link
  }

  /**
   * @param {string} id
   * @param {string} title
   */
  function openVideoLightbox(id, title) {
    if (!lightbox || !lightboxPlayer || !id) return
    focusedBefore = document.activeElement
    if (lightboxTitle) lightboxTitle.textContent = title || 'Video'
    if (IS_FILE_ORIGIN) {
      lightboxPlayer.replaceChildren(buildYoutubeFallback(id, title))
    } else {
      const player = document.createElement('iframe')
      player.src = `${VIDEO_EMBED}${encodeURIComponent(id)}?autoplay=1&rel=0&modestbranding=1`
      player.title = title || 'YouTube video player'
      player.allow =
        'accelerometer; autoplay; clipboard-write; encrypted-media; gyroscope; picture-in-picture; web-share; fullscreen'
      player.allowFullscreen = true
      lightboxPlayer.replaceChildren(player)
    }
    lightbox.classList.add('is-open')
    lightbox.setAttribute('aria-hidden', 'false')
    body.classList.add('video-lightbox-open')
    requestAnimationFrame(() => one('.video-lightbox__close')?.focus())
  }

  const isLightboxOpen = () => lightbox?.classList.contains('is-open') ?? false

  function closeVideoLightbox() {
    if (!lightbox || !isLightboxOpen()) return
    lightbox.classList.remove('is-open')
    lightbox.setAttribute('aria-hidden', 'true')
    body.classList.remove('video-lightbox-open')
    // Without its player, the video is silent.
    lightboxPlayer?.replaceChildren()
    if (focusedBefore instanceof HTMLElement) focusedBefore.focus()
  }

  // ---------------------------------------------------------------- keys and swipes

  /** @type {Record<string, () => number>} */
  const keys = {
    ArrowDown: () => current + 1,
    ArrowRight: () => current + 1,
    PageDown: () => current + 1,
    ' ': () => current + 1,
    ArrowUp: () => current - 1,
    ArrowLeft: () => current - 1,
    PageUp: () => current - 1,
    Home: () => 0,
    End: () => slides.length - 1,
  }

  /** @param {KeyboardEvent} event */
  function followKey(event) {
    const isEscape = event.key === 'Escape'
    if (isLightboxOpen()) {
      if (isEscape) closeVideoLightbox()
      return
    }
    if (isEscape && isMenuOpen) {
      closeDownloadMenu()
      downloadToggle?.focus()
      return
    }
    if (isEscape && isAppendixOpen) {
      closeAppendix()
      return
    }
    const target = keys[event.key]
    if (isAppendixOpen || isMenuOpen || !target) return
    event.preventDefault()
    scrollToSlide(target())
  }

  // ---------------------------------------------------------------- start

  buildChapterRail()
  updateActiveSlide(0)
  scheduleFitSlideShells()
  document.fonts?.ready.then(scheduleFitSlideShells).catch(() => {})
  addEventListener('resize', scheduleFitSlideShells)
  narrow.addEventListener('change', scheduleFitSlideShells)

  /**
   * @param {HTMLElement[]} targets
   * @param {number} threshold
   * @param {(target: HTMLElement) => void} onSeen
   */
  function watch(targets, threshold, onSeen) {
    const observer = new IntersectionObserver(
      (entries) => {
        for (const { isIntersecting, target } of entries) {
          if (isIntersecting) onSeen(/** @type {HTMLElement} */ (target))
        }
      },
      { root: deck, threshold },
    )
    for (const target of targets) observer.observe(target)
  }
  watch(slides, 0.55, (slide) => updateActiveSlide(slides.indexOf(slide)))
  watch(all('.reveal'), 0.16, (element) => element.classList.add('is-visible'))
  watch(all('[data-count]'), 0.35, animateCount)

  const stored = () => {
    try {
      return localStorage.getItem(SIDEBAR_STORAGE_KEY)
    } catch {
      return null
    }
  }
  if (stored() === '1') applySidebarCollapsed(true)

  for (const button of all('[data-youtube-id]')) {
    button.addEventListener('click', (event) => {
      event.preventDefault()
      const { youtubeId = '', videoTitle } = button.dataset
      openVideoLightbox(youtubeId, videoTitle || button.textContent.trim())
    })
  }
  one('.video-lightbox__close')?.addEventListener('click', closeVideoLightbox)
  one('.video-lightbox__backdrop')?.addEventListener('click', closeVideoLightbox)

  sidebarToggle?.addEventListener('click', () => {
    const isHidden = !body.classList.contains('sidebar-collapsed')
    applySidebarCollapsed(isHidden)
    try {
      localStorage.setItem(SIDEBAR_STORAGE_KEY, isHidden ? '1' : '0')
    } catch {
      // The next visit begins with the rail.
    }
  })
  fullscreenToggle?.addEventListener('click', toggleFullscreen)
  document.addEventListener('fullscreenchange', updateFullscreenButton)
  updateFullscreenButton()
  appendixToggle?.addEventListener('click', () =>
    isAppendixOpen ? closeAppendix() : openAppendix(),
  )
  one('.appendix-close')?.addEventListener('click', closeAppendix)
  appendixPanel?.addEventListener('click', ({ target }) => {
    if (target === appendixPanel) closeAppendix()
  })
  document.addEventListener('keydown', followKey)
  deck.addEventListener(
    'touchstart',
    ({ touches }) => {
      touchStart = touches[0]?.clientY ?? 0
    },
    { passive: true },
  )
  deck.addEventListener(
    'touchend',
    ({ changedTouches }) => {
      const moved = touchStart - (changedTouches[0]?.clientY ?? touchStart)
      if (Math.abs(moved) < 60 || isAppendixOpen) return
      scrollToSlide(current + (moved > 0 ? 1 : -1))
    },
    { passive: true },
  )
})()
