import { openExternal } from '../state/openExternal'

/** A text whose web addresses can be opened. */
export const LinkedText = ({ text }: { text: string }) =>
  text.split(/(https?:\/\/\S+)/).map((part, index) =>
    index % 2 === 0 ? (
      part
    ) : (
      <button key={index} type="button" className="text-left underline hover:text-fg" onClick={() => openExternal(part)}>
        {part}
      </button>
    ),
  )
