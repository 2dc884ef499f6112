import { Component, type ReactNode } from 'react'
import { failureOf, type Failure } from '../native/errors'
import { LoadFailed } from './states'

interface Props {
  children: ReactNode
  fallback?: (error: Failure, retry: () => void) => ReactNode
}

const loadFailed = (error: Failure, retry: () => void) => <LoadFailed error={error} onRetry={retry} />

/** What cannot be drawn gives its place to the fallback, and the rest of the page stays. */
export class ErrorBoundary extends Component<Props, { error: Failure | null }> {
  state = { error: null }

  static getDerivedStateFromError(error: unknown) {
    return { error: failureOf(error) }
  }

  render() {
    const { children, fallback = loadFailed } = this.props
    const { error } = this.state
    return error === null ? children : fallback(error, () => this.setState({ error: null }))
  }
}
