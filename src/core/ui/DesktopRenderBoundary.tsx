/*
 * Catches what its children throw while rendering, logs it and shows a problem page in their place
 * until the app is reloaded or the error is cleared. React doesn't send errors from event handlers
 * or later callbacks here.
 */
import { House, RotateCw } from 'lucide-react'
import { Component, type ErrorInfo, type ReactNode } from 'react'
import { productName } from '#core/start/product.tsx'
import { goHome, ProblemPage, reloadPage } from './ProblemPage.tsx'

interface Props {
  windowControls?: ReactNode
  children: ReactNode
}

/** The last net below the routes: a render failure or a module that can't be loaded. */
export class DesktopRenderBoundary extends Component<Props, { error: Error | null }> {
  override state: { error: Error | null } = { error: null }

  static getDerivedStateFromError(thrown: unknown) {
    // Anything can be thrown, even null. Wrapping it gives `render` a truthy error and a message
    // to show: a thrown null becomes an Error saying "null".
    return { error: thrown instanceof Error ? thrown : new Error(String(thrown)) }
  }

  override componentDidCatch(error: Error, { componentStack }: ErrorInfo) {
    console.error('Sharewick desktop render failure', error, componentStack)
  }

  override render() {
    const { error } = this.state
    if (!error) return this.props.children
    return (
      <ProblemPage
        title={`${productName()} needs a quick refresh`}
        message="Something interrupted the desktop workspace. Your saved data is still in Supabase; reload the app to start a clean renderer session."
        detail={error.message}
        windowControls={this.props.windowControls}
        primaryAction={{ label: 'Reload workspace', onClick: reloadPage, icon: <RotateCw /> }}
        secondaryAction={{
          label: `Go to ${productName()}`,
          onClick: () => {
            // The children stay unrendered while an error is held. If they throw again after this,
            // the problem page comes back.
            this.setState({ error: null })
            goHome()
          },
          icon: <House />,
        }}
      />
    )
  }
}
