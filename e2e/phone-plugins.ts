import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

interface Plugin {
  name: string;
  methods: { name: string; rtype?: string }[];
}

const CAPACITOR = 'node_modules/@capacitor/android/capacitor/src/main';
const JAVA = 'java/com/getcapacitor';
/** Every plugin has them, in another form than its own methods. */
const LISTENING = ['addListener', 'removeListener'];

/** What Capacitor puts into the page before all other scripts, with its plugins and those that the application has. */
export function capacitorScript(without: string[]): string {
  const plugins = findPlugins().filter(({ name }) => !without.includes(name));
  return `
    window.Capacitor = { DEBUG: false, isLoggingEnabled: false, Plugins: {} };
    ${readFileSync(join(CAPACITOR, 'assets/native-bridge.js'), 'utf8')}
    ${plugins.map(functionsOf).join('\n')}
    window.Capacitor.PluginHeaders = ${JSON.stringify(plugins)};`;
}

/** As their Java classes declare them. */
function findPlugins(): Plugin[] {
  const { dependencies } = JSON.parse(readFileSync('package.json', 'utf8'));
  const folders = Object.keys(dependencies)
    .map((name) => join('node_modules', name, 'android/src/main/java'))
    .filter((folder) => existsSync(folder));
  const shared = methodsOf(readFileSync(join(CAPACITOR, JAVA, 'Plugin.java'), 'utf8'));
  return [join(CAPACITOR, JAVA, 'plugin'), ...folders].flatMap(javaFiles).flatMap((file) => {
    const source = readFileSync(file, 'utf8');
    const declaration =
      /^@CapacitorPlugin(?:\(([^]*?)\))?\s*(?:@\w+[^\n]*\s*)*public class (\w+)/m.exec(source);
    if (!declaration) return [];
    const [, options = '', className] = declaration;
    const name = /name\s*=\s*"([^"]+)"/.exec(options)?.[1] ?? className;
    return [{ name, methods: [...shared, ...methodsOf(source)] }];
  });
}

function javaFiles(folder: string): string[] {
  return readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((name) => name.endsWith('.java'))
    .map((name) => join(folder, name));
}

function methodsOf(source: string): Plugin['methods'] {
  const pattern = /@PluginMethod(?:\(([^)]*)\))?\s*(?:@\w+(?:\([^)]*\))?\s*)*public void (\w+)\(/g;
  return [...source.matchAll(pattern)].map(([, options = '', name]) => {
    const rtype = /RETURN_(\w+)/.exec(options)?.[1].toLowerCase() ?? 'promise';
    return rtype === 'none' ? { name } : { name, rtype };
  });
}

function functionsOf({ name, methods }: Plugin): string {
  const functions = methods
    .filter((method) => !LISTENING.includes(method.name))
    .map(({ name: method, rtype }) => {
      const call = rtype === 'promise' ? 'nativePromise' : 'nativeCallback';
      return `${method}: (...args) => Capacitor.${call}('${name}', '${method}', ...args),`;
    });
  return `window.Capacitor.Plugins['${name}'] = {
    addListener: (event, callback) => Capacitor.addListener('${name}', event, callback),
    ${functions.join('\n')}
  };`;
}
