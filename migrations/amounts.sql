-- Amounts that the pages promise and the database applies. `npm run types` writes them to domain/amounts.ts.
create or replace function amounts() returns json
language sql immutable parallel safe as $$
  select json '{
    "planMonths": {
      "ליווי חודשי": 1, "ליווי 3 חודשים": 3, "ליווי 4 חודשים": 4, "ליווי חצי שנה": 6, "ליווי שנתי": 12
    },
    "selfServePlans": [
      {"key": "m1", "label": "חודש", "tokens": 250},
      {"key": "m3", "label": "שלושה חודשים", "tokens": 750},
      {"key": "m6", "label": "חצי שנה", "tokens": 1500}
    ],
    "creditPack": {"tokens": 250, "price": 100, "most": 10},
    "coachReferralReward": 500,
    "automaticReply": {"perHour": 10, "activation": 10, "mostHours": 720}
  }'
$$;
grant execute on function amounts() to signed_in;
