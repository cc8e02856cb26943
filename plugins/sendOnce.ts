/*
 * Rewrites the generated MainApplication as text: an interceptor goes in after super.onCreate(),
 * and the class it uses is appended to the file.
 */
import { withMainApplication, type ConfigPlugin } from 'expo/config-plugins';

/**
 * The phone's HTTP client would repeat a request by itself when the connection breaks before the answer: a message or
 * a payment would arrive twice.
 */
export const withoutResending: ConfigPlugin = (given) =>
  withMainApplication(given, (change) => {
    change.modResults.contents = adaptApplication(change.modResults.contents);
    return change;
  });

const START = '    super.onCreate()\n';

/**
 * A request without a body, such as a GET, passes unchanged and may still be repeated; one with a
 * body keeps its method and has the body wrapped.
 */
const INTERCEPTOR = `    com.facebook.react.modules.network.NetworkingModule.setCustomClientBuilder { client ->
      client.addInterceptor { chain ->
        val request = chain.request()
        val body = request.body
        chain.proceed(
          if (body == null) request else request.newBuilder().method(request.method, SentOnce(body)).build()
        )
      }
    }
`;

/**
 * Everything is handed to the wrapped body except isOneShot, by which OkHttp learns that it may
 * send the body only once.
 */
const BODY = `
private class SentOnce(private val body: okhttp3.RequestBody) : okhttp3.RequestBody() {
  override fun contentType(): okhttp3.MediaType? = body.contentType()
  override fun contentLength(): Long = body.contentLength()
  override fun writeTo(sink: okio.BufferedSink) = body.writeTo(sink)
  override fun isOneShot(): Boolean = true
}
`;

/**
 * Throws when the anchor line is missing, because replace would then silently leave the
 * interceptor out.
 */
export function adaptApplication(source: string): string {
  if (!source.includes(START)) throw new Error(`The generated application has no “${START.trim()}”.`);
  return source.replace(START, START + INTERCEPTOR) + BODY;
}
