export interface StreamEvent {
  event: string
  data: string
}

/** Parses the complete events of an event stream. `rest` is the incomplete event at the end. */
export function parseEventStream(buffer: string): { events: StreamEvent[], rest: string } {
  const blocks = buffer.split(/\r?\n\r?\n/)
  const rest = blocks.pop() ?? ''
  return { events: blocks.flatMap(parseBlock), rest }
}

function parseBlock(block: string): StreamEvent[] {
  let event = 'message'
  const data: string[] = []
  for (const line of block.split(/\r?\n/)) {
    if (line.startsWith('event:')) event = line.slice('event:'.length).trim()
    else if (line.startsWith('data:')) data.push(line.slice('data:'.length).replace(/^ /, ''))
  }
  return data.length ? [{ event, data: data.join('\n') }] : []
}
