/** The page build's version, put in by the bundler. */
declare const __BUILD_VERSION__: string
