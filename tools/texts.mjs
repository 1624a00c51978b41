/**
 * Writes the texts as they are served, in one line each: those of a variant (en-US is en with the differences in
 * variants/en-US.json), and a copy of each file that bears the version.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { basename } from 'node:path';

const root = new URL('..', import.meta.url);
const folder = new URL('src/assets/i18n/', root);
const served = new URL('out/i18n/', root);
const { version } = read(new URL('package.json', root));

mkdirSync(served, { recursive: true });
for (const file of readdirSync(folder).filter((name) => name.endsWith('.json')))
  write(basename(file, '.json'), read(at(file)));
for (const file of readdirSync(at('variants'))) {
  const locale = basename(file, '.json');
  const texts = merge(read(at(`${locale.split('-')[0]}.json`)), read(at(`variants/${file}`)));
  write(locale, texts);
}

function at(path) {
  return new URL(path, folder);
}

function read(url) {
  return JSON.parse(readFileSync(url, 'utf8'));
}

function write(locale, texts) {
  const text = JSON.stringify(texts);
  for (const name of [locale, `${locale}-${version}`])
    writeFileSync(new URL(`${name}.json`, served), locale === 'fr' ? keepSigns(text) : text);
}

/** French has a space before these signs, at which no line may break. */
function keepSigns(text) {
  return text.replace(/ (?=[:;!?»])|(?<=«) /g, '\u00a0');
}

function merge(texts, differences) {
  const merged = { ...texts };
  for (const [key, value] of Object.entries(differences)) {
    if (!(key in texts)) throw new Error(`No text to differ from: ${key}`);
    merged[key] = typeof value === 'string' ? value : merge(texts[key], value);
  }
  return merged;
}
