import { Component, type ReactNode } from 'react'
import { errorText } from '../native/transport'
import { LoadFailed } from './states'

interface Props {
  children: ReactNode
  fallback?: (error: string, retry: () => void) => ReactNode
}

const loadFailed = (error: string, retry: () => void) => <LoadFailed error={error} onRetry={retry} />

/** What cannot be drawn gives its place to the fallback, and the rest of the page stays. */
export class ErrorBoundary extends Component<Props, { error: string | null }> {
  state = { error: null }

  static getDerivedStateFromError(error: unknown) {
    return { error: errorText(error) }
  }

  render() {
    const { children, fallback = loadFailed } = this.props
    const { error } = this.state
    return error === null ? children : fallback(error, () => this.setState({ error: null }))
  }
}
