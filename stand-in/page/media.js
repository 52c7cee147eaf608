// The browser's end of a media session. It receives the customer's screen, and exchanges messages.
import {decode, encode} from "./screen-messages.js";

// The session number of an offer. An answer names the offer to which it belongs.
const numberOf = offer => offer.match(/^o=\S+ (\S+)/m)[1];

export class MediaConnection {
    // `video` shows the screen. `signal` sends texts to the customer's computer. Pass its answers to
    // receive(). `listener` can have these functions:
    //
    //     message(message)   a message of the customer's computer, see screen-messages.js
    //     state(state)       "connecting", "connected", "lost", or "taken" when another page has connected instead
    constructor(video, signal, listener) {
        this.video = video;
        this.signal = signal;
        this.listener = listener;
    }

    // Connects, also again. The last offer wins.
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

        // The offer has no addresses of this browser. Collecting them takes time, and only the browser calls
        // the customer's computer.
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
            // The answer is for another page, since the last offer wins. Before its first answer, this page
            // may still win.
            if (!isOpen) this.close();
            this.listener.state?.("taken");
        } else if (isOpen) {
            await this.connection.setRemoteDescription({type, sdp: data});
        }
    }

    // Example: say("SelectMonitor", {monitorId: 1}). Returns false without a connection.
    say(name, values) {
        if (this.channel?.readyState !== "open") return false;
        this.channel.send(encode(name, values));
        return true;
    }

    // Resolves when the customer's computer asks for a sign of life. It also does this after a paste.
    nextPing() {
        // After a sign of life, the computer does not ask for another one at once.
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

// The answer uses the first codec of the offer that both sides know. H.264 has the smallest delay.
function preferH264(transceiver) {
    const {codecs} = RTCRtpReceiver.getCapabilities("video");
    const isH264 = codec => codec.mimeType === "video/H264";
    transceiver.setCodecPreferences([...codecs.filter(isH264), ...codecs.filter(codec => !isH264(codec))]);
}
