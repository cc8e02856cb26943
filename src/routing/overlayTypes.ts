export type Outbound = 'direct' | 'proxy' | 'block';

/** Which destinations a rule is about; each of our rules has exactly one of the lists. */
export interface RuleMatch {
  domain?: readonly string[];
  /** An entry may begin with a dot. */
  domain_suffix?: readonly string[];
  domain_keyword?: readonly string[];
  domain_regex?: readonly string[];
  ip_cidr?: readonly string[];
  /** Country and category codes of the engine's own database. */
  geoip?: readonly string[];
}

export interface OverlayRule extends RuleMatch {
  outbound: Outbound;
}

export type DomainStrategy = 'AsIs' | 'IPOnDemand' | 'IPIfNonMatch';

export interface DnsEndpoint {
  type: 'DoH' | 'DoU';
  /** With "DoH" only: the resolver's whole URL. */
  domain?: string;
  ip: string;
}

/** The routing document that the engine follows: the earliest rule that matches decides. */
export interface RoutingOverlay {
  version: 1;
  rules: readonly OverlayRule[];
  /** For what no rule matches. */
  final: 'proxy' | 'direct';
  domainStrategy: DomainStrategy;
  dns?: {
    remote: DnsEndpoint;
    domestic: DnsEndpoint;
    hosts?: Record<string, string>;
  };
}
