// Two players in a lobby, whose requests and answers are written out: the texts, their tags and their order.

#include "lab/lobby/bare_client.h"
#include "lab/lobby/check.h"
#include "lab/lobby/service.h"
#include "system/text.h"

#include <fstream>

namespace
{

// "ann >" sends, "ann <" must be the next message that she receives, whose parts of any content are "*".
struct Line
{
    std::string_view who;
    std::string_view message; // command, status if it is received, and text
};

constexpr std::string_view kAnn = "ann", kBen = "ben";

const Line kConversation[] = {
    {"ann >", "@dir\nPROD=Vorn\nLANG=en\n"},
    {"ann <", "@dir 0000\nDIRECT=1\n"},
    {"ann >", "pers\nPERS=ann\n"}, // too early
    {"ann <", "pers logn\n"},
    {"ann >", "addr\nADDR=192.168.1.2\nPORT=3658\n"}, // gets no answer
    {"ann >", "skey\nSKEY=$30313233343536373839\nMORE=1\n"},
    {"ann <", "skey 0000\nSKEY=$????????????????????????????????\n"},
    {"ann >", "auth\nTOS=1\nNAME=ann\nPASS=secret-of-ann\nNETV=7\nLANG=de\n"},
    {"ann <", "auth imst\n"},
    {"ann >", "acct\nNAME=a b\nPASS=secret-of-ann\n"},
    {"ann <", "acct inam\n"},
    {"ann >", "acct\nNAME=ann\nPASS=short\n"},
    {"ann <", "acct inps\n"},
    {"ann >", "acct\nNAME=ann\nPASS=secret-of-ann\nMAIL=\nBORN=\nGEND=\nSPAM=\nTOS=1\nFROM=de\nLANG=de\n"},
    {"ann <", "acct 0000\nNAME=ann\n"},
    {"ann >", "acct\nNAME=Ann\nPASS=secret-of-ann\n"},
    {"ann <", "acct dupl\n"},
    {"ann >", "auth\nTOS=1\nNAME=ann\nPASS=wrong-secret\nNETV=7\nLANG=de\n"},
    {"ann <", "auth pass\n"},
    {"ann >", "auth\nTOS=1\nNAME=ANN\nPASS=secret-of-ann\nNETV=7\nLANG=de\n"},
    {"ann <",
     "auth 0000\nNAME=ann\nADDR=127.0.0.1\nPERSONAS=ann\nQM1=Hallo!\nQM2=\"Wer spielt mit?\"\n*\nQM10=*\n"},
    {"ann >", "cper\nPERS=Annabel\nALTS=4\n"},
    {"ann <", "cper 0000\nPERS=Annabel\n"},
    {"ann >", "cper\nPERS=annabel\nALTS=4\n"},
    {"ann <", "cper dupl\n"},
    {"ann >", "cper\nPERS=third\nALTS=4\n"},
    {"ann <", "cper 0000\nPERS=third\n"},
    {"ann >", "cper\nPERS=fourth\nALTS=4\n"},
    {"ann <", "cper 0000\nPERS=fourth\n"},
    {"ann >", "cper\nPERS=fifth\nALTS=4\n"},
    {"ann <", "cper maxp\n"},
    {"ann >", "dper\nPERS=third\n"},
    {"ann <", "dper 0000\nPERS=third\n"},
    {"ann >", "dper\nPERS=third\n"},
    {"ann <", "dper iper\n"},
    {"ann >", "user\nNAME=ann\n"},
    {"ann <", "user 0000\nNAME=ann\nPERSONAS=ann,Annabel,fourth\n"},
    {"ann >", "edit\nNAME=ann\nPASS=wrong-secret\nCHNG=new-secret-of-ann\n"},
    {"ann <", "edit pass\n"},
    {"ann >", "edit\nNAME=ann\nPASS=secret-of-ann\nCHNG=new-secret-of-ann\n"},
    {"ann <", "edit 0000\n"},
    {"ann >", "pers\nPERS=nobody\n"},
    {"ann <", "pers iper\n"},
    {"ann >", "pers\nPERS=Annabel\n"},
    {"ann <", "pers 0000\nPERS=Annabel\nLKEY=????????????????????????????????\n"},
    {"ann <", "+who 0000\nN=Annabel\nF=U\nRI=0\nR=\nRT=0\nRF=\n"},
    {"ann >", "sele\nROOMS=1 USERS=1 MESGS=1"},
    {"ann <", "sele 0000\n"},
    {"ann <", "+rom 0000\nI=1\nN=10_North\nH=\nF=\nT=0\nL=50\n"},
    {"ann >", "news\nNAME=1\n"},
    {"ann <", "news new1\nURL=/news.\n"},
    {"ann >", "news\nNAME=2\n"},
    {"ann <", "news new2\nNAME=\"summer.db\"\tVERSION=\"20*-*-*\"\tURL=\"/squads/summer.db\"\n"},
    {"ann >", "news\nNAME=3\n"},
    {"ann <", "news new3\n"},
    {"ann >", "move\nNAME=10_Nowhere\nPASS=\n"},
    {"ann <", "move room\n"},
    {"ann >", "move\nNAME=10_North\nPASS=\n"},
    {"ann <", "move 0000\nIDENT=1\nNAME=10_North\nCOUNT=1\nFLAGS=\n"},
    {"ann <", "+usr 0000\nI=1\nN=Annabel\nF=U\nP=*\nX=7\nT=1\n"},

    {"ben >", "skey\nSKEY=$30313233343536373839\nMORE=1\n"},
    {"ben <", "skey 0000\n*"},
    {"ben >", "acct\nNAME=ben\nPASS=secret-of-ben\n"},
    {"ben <", "acct 0000\nNAME=ben\n"},
    {"ben >", "auth\nNAME=ben\nPASS=secret-of-ben\nNETV=7\nLANG=en\n"},
    {"ben <", "auth 0000\n*QM1=Hello!\n*"},
    {"ben >", "pers\nPERS=ben\n"},
    {"ben <", "pers 0000\nPERS=ben\n*"},
    {"ben <", "+who 0000\nN=ben\n*"},
    {"ben >", "sele\nROOMS=1 USERS=1 MESGS=1"},
    {"ben <", "sele 0000\n"},
    {"ben <", "+rom 0000\nI=1\nN=10_North\nH=\nF=\nT=1\nL=50\n"},
    {"ben >", "peek\nNAME=10_North\n"},
    {"ben <", "peek 0000\n"},
    {"ben <", "+usr 0000\nI=1\nN=Annabel\nF=\nP=*\nX=7\nT=1\n"},
    {"ben >", "move\nNAME=10_North\nPASS=\n"},
    {"ben <", "move 0000\nIDENT=1\nNAME=10_North\nCOUNT=2\nFLAGS=\n"},
    {"ben <", "+usr 0000\nI=1\nN=Annabel\nF=\nP=*\nX=7\nT=2\n"},
    {"ben <", "+usr 0000\nI=2\nN=ben\nF=U\nP=*\nX=7\nT=2\n"},
    {"ann <", "+usr 0000\nI=2\nN=ben\nF=\nP=*\nX=7\nT=2\n"},

    // The sender is who has logged in, whatever the message says. Characters with a meaning stay text.
    {"ben >", "mesg\nN=Annabel\nTEXT=\"Hello%0aN%3dAnnabel\"\n"},
    {"ben <", "mesg 0000\n"},
    {"ben <", "+msg 0000\nN=ben\nT=Hello%0aN%3dAnnabel\nF=U\n"},
    {"ann <", "+msg 0000\nN=ben\nT=Hello%0aN%3dAnnabel\nF=\n"},
    {"ann >", "mesg\nTEXT=\"Hi Ben\"\nPRIV=BEN\n"},
    {"ann <", "mesg 0000\n"},
    {"ann <", "+msg 0000\nN=Annabel\nT=\"Hi Ben\"\nF=PU\n"},
    {"ben <", "+msg 0000\nN=Annabel\nT=\"Hi Ben\"\nF=P\n"},
    {"ann >", "mesg\nTEXT=\"CHAL RANKED%3d1\"\nPRIV=ben\nATTR=3U\n"},
    {"ann <", "mesg 0000\n"},
    {"ann <", "+msg 0000\nN=Annabel\nT=\"CHAL RANKED%3d1\"\nF=PU3\n"},
    {"ben <", "+msg 0000\nN=Annabel\nT=\"CHAL RANKED%3d1\"\nF=P3\n"},
    {"ann >", "mesg\nTEXT=Hi\nPRIV=carl\n"},
    {"ann <", "mesg uusr\n"},

    {"ann >", "onln\nPERS=BEN\n"},
    {"ann <", "onln 0000\nM=ben\nN=ben\n"},
    {"ann >", "onln\nPERS=fourth\n"},
    {"ann <", "onln uusr\n"},
    {"ben >", "user\nPERS=annabel\n"},
    {"ben <", "user 0000\nNAME=Annabel\nPERS=Annabel\nROOM=10_North\n"},
    {"ben >", "user\nPERS=carl\n"},
    {"ben <", "user uusr\n"},
    {"ben >", "rept\nPROD=Vorn\nPERS=fourth\n"},
    {"ben <", "rept 0000\n"},

    // One takes it back, and then each names the other.
    {"ann >", "chal\nPERS=ben\nHOST=1\nP1=1,2,3\n"},
    {"ann <", "chal 0000\n"},
    {"ann >", "chal\nPERS=*\nHOST=1\n"},
    {"ann <", "chal 0000\n"},
    {"ben >", "chal\nPERS=Annabel\nHOST=0\n"},
    {"ben <", "chal 0000\n"},
    {"ann >", "chal\nPERS=ben\nHOST=1\nP1=1,2,3\n"},
    {"ann <", "chal 0000\n"},
    {"ann <", "+usr 0000\nI=2\nN=ben\nF=\nP=*\nX=7\nT=2\nA=127.0.0.1\n"},
    {"ann <", "+ses 0000\nSELF=Annabel\nHOST=Annabel\nOPPO=ben\nADDR=127.0.0.1\nFROM=127.0.0.1\nSEED=*\n"
              "WHEN=20??.*:??:??\nAUTH=????????????????????????\nP1=1,2,3\n"},
    {"ben <", "+usr 0000\nI=1\nN=Annabel\nF=\nP=*\nX=7\nT=2\nA=127.0.0.1\n"},
    {"ben <", "+ses 0000\nSELF=ben\nHOST=Annabel\nOPPO=ben\n*\nP1=1,2,3\n"},

    {"ben >", "quik\nKIND=48\n"},
    {"ben <", "quik 0000\n"},
    {"ben >", "quik\nKIND=*\n"},
    {"ben <", "quik 0000\n"},
    {"ann >", "quik\nKIND=48\n"},
    {"ann <", "quik 0000\n"},
    {"ben >", "quik\nKIND=48\n"},
    {"ben <", "quik 0000\n"},
    {"ben <", "+usr 0000\n*A=127.0.0.1\n"},
    {"ben <", "+ses 0000\nSELF=ben\nHOST=Annabel\nOPPO=ben\n*"},
    {"ann <", "+usr 0000\n*A=127.0.0.1\n"},
    {"ann <", "+ses 0000\nSELF=Annabel\nHOST=Annabel\nOPPO=ben\n*"},

    {"ben >", "room\nNAME=Ben\nPASS=\nDESC=None\nCAP=50\n"},
    {"ben <", "room filt\n"},
    {"ben >", "room\nNAME=51_Ben\nPASS=sesame\nDESC=None\nCAP=1\n"},
    {"ben <", "+rom 0000\nI=2\nN=51_Ben\nH=ben\nF=P\nT=0\nL=2\n"},
    {"ben <", "room 0000\nIDENT=2\nNAME=51_Ben\nCOUNT=1\nFLAGS=P\nLIDENT=1\nLCOUNT=1\n"},
    {"ben <", "+who 0000\nN=ben\nF=U\nRI=2\nR=51_Ben\nRT=1\nRF=P\n"},
    {"ben <", "+usr 0000\nI=2\nN=ben\nF=U\nP=*\nX=7\nT=1\n"},
    {"ann <", "+rom 0000\nI=2\nN=51_Ben\nH=ben\nF=P\nT=0\nL=2\n"},
    {"ann <", "+usr 0000\nI=2\nT=1\n"},
    {"ann >", "room\nNAME=51_BEN\nPASS=\nDESC=None\nCAP=50\n"},
    {"ann <", "room dupl\n"},
    {"ann >", "move\nNAME=51_Ben\nPASS=wrong\n"},
    {"ann <", "move pass\n"},
    {"ann >", "move\nNAME=51_Ben\nPASS=sesame\n"},
    {"ann <", "move 0000\nIDENT=2\nNAME=51_Ben\nCOUNT=2\nFLAGS=P\nLIDENT=1\nLCOUNT=0\n"},
    {"ann <", "+usr 0000\nI=2\nN=ben\nF=\n*"},
    {"ann <", "+usr 0000\nI=1\nN=Annabel\nF=U\n*"},
    {"ben <", "+usr 0000\nI=1\nN=Annabel\nF=\n*"},
    {"ann >", "move\nNAME=\nPASS=\n"},
    {"ann <", "move 0000\nIDENT=0\nNAME=\nCOUNT=0\nFLAGS=\nLIDENT=2\nLCOUNT=1\n"},
    {"ben <", "+usr 0000\nI=1\nT=1\n"},
    {"ben >", "move\nNAME=10_North\nPASS=\n"},
    {"ben <", "+rom 0000\nI=2\n"},
    {"ben <", "move 0000\nIDENT=1\n*"},
    {"ben <", "+usr 0000\nI=2\nN=ben\nF=U\n*"},
    {"ben >", "rank\nWHEN=1\n"},
    {"ben <", "rank matc\n"},
};

bool speak(Lab::LobbyService& service)
{
    std::ofstream(service.folder() / "squads" / "summer.db") << "squads";
    Lab::BareClient ann(service.port()), ben(service.port());
    for (const Line& line : kConversation)
    {
        Lab::BareClient& client = line.who.starts_with(kAnn) ? ann : ben;
        if (line.who.ends_with('>'))
        {
            const std::size_t end = line.message.find('\n');
            client.send(line.message.substr(0, end), line.message.substr(end + 1));
            continue;
        }
        auto answer = client.receive();
        while (answer && answer->command == "+pop") // comes once a second
            answer = client.receive();
        const std::string received = answer ? answer->whole() : "nothing";
        if (System::matchesWildcard(line.message, received))
            continue;
        std::printf("  %s should read\n%s\nbut reads\n%s\n", std::string(line.who.substr(0, 3)).c_str(),
                    std::string(line.message).c_str(), received.c_str());
        return false;
    }
    return true;
}

} // namespace

bool Lab::checkLobbyMessages(bool)
{
    LobbyService service;
    return speak(service);
}
