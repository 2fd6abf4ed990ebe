import { readFile } from 'node:fs/promises';
import { getCACertificates, setDefaultCACertificates } from 'node:tls';

/** Where distributions keep the certificates that the system trusts, in one file each. */
const BUNDLES = [
  '/etc/ssl/certs/ca-certificates.crt',
  '/etc/pki/tls/certs/ca-bundle.crt',
  '/etc/ssl/ca-bundle.pem',
  '/etc/ssl/cert.pem',
];

/**
 * Makes this thread trust what the system trusts, such as the certificate of a company's own proxy, beside the
 * certificates that Node.js brings. Node.js can read the system's store itself, but is busy with it for a while.
 */
export async function trustSystemCertificates(environment: NodeJS.ProcessEnv = process.env): Promise<void> {
  const known = getCACertificates('default');
  const bodies = new Set(known.map(bodyOf));
  const added = certificatesIn(await readBundle(environment)).filter((one) => !bodies.has(bodyOf(one)));
  if (added.length > 0) setDefaultCACertificates([...known, ...added]);
}

async function readBundle({ SSL_CERT_FILE }: NodeJS.ProcessEnv): Promise<string> {
  for (const file of SSL_CERT_FILE ? [SSL_CERT_FILE] : BUNDLES) {
    try {
      return await readFile(file, 'latin1');
    } catch {
      // Another distribution's place.
    }
  }
  return '';
}

const certificatesIn = (text: string): string[] =>
  text.match(/-----BEGIN CERTIFICATE-----[^-]+-----END CERTIFICATE-----/g) ?? [];

/** Files break their lines at different places. */
const bodyOf = (certificate: string) => certificate.replace(/\s/g, '');
