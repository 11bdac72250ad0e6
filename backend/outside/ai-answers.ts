/** What the AI stand-in answers when nobody told it what to say. */
export function aiAnswer(_request: unknown) {
  return { content: [{ type: 'text', text: '' }], usage: { input_tokens: 1, output_tokens: 1 } }
}
