import { acceptPrivacyDisclosure, setTelemetryConsent } from '@/core/telemetryConsent';

/** What the privacy notice does with the user's answer. Tests only. */
export async function chooseTelemetry(consent: boolean): Promise<void> {
  await acceptPrivacyDisclosure(consent);
  await setTelemetryConsent(consent);
}

export const SECRETS = {
  email: 'jo.doe@example.org',
  uri: 'vless://0b9d6a1e-5c1f-4e0a-9a57-3f2f8f0f1c11@198.51.100.7:443?pbk=abc&sid=12#DE',
  bearer: 'Bearer abc.def-123',
  jwt: 'eyJhbGciOiJIUzI1NiJ9.eyJzdWIiOiIxMjM0NTY3ODkwIn0.dozjgNryP4J3jVmNHl0w5N_XgL0n3I9PlFUP0THsR8U',
  link: 'https://corvath.example/pay/return?token=s3cr3tvalue',
};

const PARTS = ['jo.doe', '0b9d6a1e', '198.51.100.7', 'pbk=abc', 'abc.def-123', 'dozjgNryP4', 's3cr3tvalue'];

/** Which of the secrets can be found in what has left the device. */
export const leaked = (sent: unknown): string[] => {
  const text = JSON.stringify(sent);
  return PARTS.filter((part) => text.includes(part));
};

export const everySecret = (): string => Object.values(SECRETS).join(' and ');
