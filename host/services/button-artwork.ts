/*
 * Has an AI service draw an SVG icon and returns the markup as text. Key, prompt and address are
 * checked before anything is sent, then the status, and last the text collected from the answer.
 * Every failure is thrown, for the caller to turn into an answer.
 */
import { asList, asObject, hasText } from '../../domain/core/read';
import { type HttpClient, safeFetch } from './safe-fetch';

const TIME_LIMIT = 90_000;
const LONGEST_PROMPT = 2000;
const LONGEST_SVG = 128 * 1024;

const instructions = `Make a simple, legible SVG icon for a lighting-console button from the user's description.
Return only SVG markup, without markdown or explanation.
Use viewBox='0 0 100 100', a transparent background, a generous margin and the requested colours; use white #ffffff when none is asked for.
Draw bold, clear paths (stroke width about 5) with rounded line caps and joins.
Use only the elements svg, g, path, rect, circle, ellipse, line, polyline and polygon.
Use explicit presentation attributes. No CSS classes, style sheets, scripts, animations, images, text, outside resources or links.
Convert any lettering to paths.
Keep the result small: under 16000 characters.
Stage centre is the centre of the icon. Where arrows are asked for, make their directions clear.`;

interface ArtworkOrder {
  prompt: unknown;
  config: { endpoint: string; model: string };
  apiKey: string;
  fetch?: HttpClient;
}

/** Has a picture for a key drawn. The window cleans it before anybody sees it. */
export async function generatePaletteSvg({ prompt, config, apiKey, fetch = safeFetch }: ArtworkOrder): Promise<string> {
  if (!apiKey) throw new Error('Configure an AI API key before generating a button image.');
  // The length is measured before trimming, so spaces around the prompt count towards the 2000.
  if (typeof prompt !== 'string' || !prompt.trim() || prompt.length > LONGEST_PROMPT) {
    throw new Error('Enter a prompt of 1–2000 characters.');
  }
  // The same endpoint setting serves the macro drafts, where it may name the full path.
  // `/v1/chat/completions` is cut to `/v1` here and becomes `/v1/responses`.
  const base = config.endpoint.replace(/\/$/, '').replace(/\/(?:chat\/completions|responses)$/, '');
  const address = new URL(`${base}/responses`);
  if (address.protocol !== 'https:') throw new Error('AI image generation requires an HTTPS endpoint.');
  // The key travels in a header, so a redirect fails the request and is not followed to another
  // address.
  const response = await fetch(address.href, {
    method: 'POST',
    headers: { authorization: `Bearer ${apiKey}`, 'content-type': 'application/json' },
    body: JSON.stringify({
      model: config.model,
      store: false,
      max_output_tokens: 6000,
      instructions,
      input: prompt.trim(),
    }),
    redirect: 'error',
    timeLimit: TIME_LIMIT,
  });
  if (!response.ok) {
    throw new Error(
      `AI generation failed (HTTP ${response.status}). Check your API key, model and account limits in AI settings.`,
    );
  }
  // A body that is no JSON becomes null, so the user is not shown a parser's message.
  const answer = asObject(await response.json().catch(() => null));
  // An answer cut short, as by the token limit above, would hold half an SVG.
  if (answer.status === 'incomplete') throw new Error('The generated image was incomplete. Try a simpler prompt.');
  // The output is a list of items of several types, each message with a list of parts. Only the
  // text parts of messages are kept; several are joined by line breaks in their order.
  const svg = asList(answer.output)
    .map(asObject)
    .filter(({ type }) => type === 'message')
    .flatMap(({ content }) => asList(content).map(asObject))
    .flatMap(({ type, text }) => (type === 'output_text' && hasText(text) ? [text] : []))
    .join('\n')
    .trim();
  if (!svg || svg.length > LONGEST_SVG) throw new Error('The AI did not return a usable SVG. Try a simpler prompt.');
  return svg;
}
