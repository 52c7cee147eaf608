// The browser's end of a media session: the customer's screen comes in, and messages go both ways.
import {decode, encode} from "./screen-messages.js";

// The number that an answer names to say to which offer it belongs.
const numberOf = offer => offer.match(/^o=\S+ (\S+)/m)[1];

export class MediaConnection {
    // `video` shows the screen. `signal` carries texts to the customer's computer, whose own go to receive().
    // `listener` may have
    //   message(message)   what the customer's computer says, see screen-messages.js
    //   state(state)       "connecting", "connected", "lost", or "taken" when another page has connected instead
    constructor(video, signal, listener) {
        this.video = video;
        this.signal = signal;
        this.listener = listener;
    }

    // Connects, or connects anew. The last offer wins.
    async offer() {
        this.close();
        this.isWanted = true;
        const connection = this.connection = new RTCPeerConnection();
        this.listener.state?.("connecting");
        this.channel = connection.createDataChannel("messages");
        this.channel.onmessage = ({data}) => this.hear(data);
        const {receiver} = this.transceiver = connection.addTransceiver("video", {direction: "recvonly"});
        preferH264(this.transceiver);
        this.video.srcObject = new MediaStream([receiver.track]);
        connection.onconnectionstatechange = () => {
            if (connection !== this.connection) return;
            const state = {connected: "connected", disconnected: "lost", failed: "lost"}[connection.connectionState];
            if (state) this.listener.state?.(state);
            if (connection.connectionState === "failed") this.offer();
        };

        // Without this browser's addresses, which take a while: it calls the customer's computer, not the other way.
        await connection.setLocalDescription();
        if (connection === this.connection) {
            this.signal(JSON.stringify({type: "offer", data: connection.localDescription.sdp}));
        }
    }

    async receive(text) {
        const {type, data} = JSON.parse(text);
        if (type === "restart" && this.isWanted) return this.offer();
        if (type !== "answer" || !this.connection) return;
        const isOpen = this.connection.signalingState === "have-local-offer";
        const offer = data.match(/^a=x-offer:(\S+)/m)?.[1];
        if (offer && offer !== numberOf(this.connection.localDescription.sdp)) {
            // To another page: the last one wins. That may still be this one, until it has had an answer itself.
            if (!isOpen) this.close();
            this.listener.state?.("taken");
        } else if (isOpen) {
            await this.connection.setRemoteDescription({type, sdp: data});
        }
    }

    // say("SelectMonitor", {monitorId: 1}). False when nobody listens.
    say(name, values) {
        if (this.channel?.readyState !== "open") return false;
        this.channel.send(encode(name, values));
        return true;
    }

    // Resolves when the customer's computer asks for a sign of life, which it also does after a paste.
    nextPing() {
        // One that has just had a sign does not ask for another.
        this.say("TestPong");
        return new Promise(resolve => this.pinged = resolve);
    }

    hear(text) {
        const message = decode(text);
        if (!message) return;
        if (message.name === "TestPing") {
            this.say("TestPong");
            this.pinged?.();
        } else this.listener.message?.(message);
    }

    close() {
        this.connection?.close();
        this.connection = this.channel = undefined;
        this.isWanted = false;
    }
}

// The answer takes the first codec of the offer that both sides know, and this one has the least delay.
function preferH264(transceiver) {
    const {codecs} = RTCRtpReceiver.getCapabilities("video");
    const isH264 = codec => codec.mimeType === "video/H264";
    transceiver.setCodecPreferences([...codecs.filter(isH264), ...codecs.filter(codec => !isH264(codec))]);
}
