import { useState } from 'react'

/** State that starts from a value and starts over whenever that value changes. */
export function useFollowing<T>(value: T): [T, (own: T) => void] {
  const [state, setState] = useState({ value, own: value })
  if (state.value !== value) setState({ value, own: value })
  return [state.value === value ? state.own : value, own => setState({ value, own })]
}
