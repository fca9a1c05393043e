-- 200,000 mails of ten years, each a thread of its own: the worst that a list can have.
create temp table said as select n as place,
  ('{roof,budget,meeting,invoice,holiday,plan,contract,price,team,photo,garden,report,letter,ticket,train,review,draft,signal,quarter,figure}'::text[])[n] as word
from generate_series(1, 20) n;
create function pg_temp.word(p_n int) returns text language sql as $$ select word from said where place = 1 + p_n % 20 $$;

insert into public.postara_threads (id, account_id, subject, snippet, participant_emails, people_text, sender_name, message_count, last_message_at, listed_at,
  is_read, is_starred, is_archived, has_sent, has_files, category, size_bytes)
select md5('thread ' || n)::uuid, (select id from public.postara_accounts), initcap(pg_temp.word(n)) || ' ' || pg_temp.word(n * 7) || ' ' || n,
  format('Dear Ann, about the %s number %s we talked about last week', pg_temp.word(n * 3), n), array[p.email], p.name || ' ' || p.email, p.name, 1, at, at,
  n % 10 > 0, n % 500 = 0, n % 4 > 0, n % 9 = 0, n % 6 = 0, case when n % 3 = 0 then 'promotions' end, 30000
from generate_series(1, 200000) n cross join lateral (
  select format('person%s@company%s.example', n % 3000, n % 400) as email, 'Person ' || n % 3000 as name, now() - n * interval '20 minutes' as at) p;

insert into public.postara_messages (account_id, thread_id, mail_id, subject, from_email, from_name, "to", people, sent_at, snippet, body_text, attachments,
  size_bytes, is_read, box, words)
select account_id, id, '<' || id || '@mail.example>', subject, participant_emails[1], sender_name, '[{"email": "ann@example.com", "name": "Ann"}]',
  participant_emails, last_message_at, snippet, text, case when has_files then '[{"id": "2", "filename": "Plan.pdf", "content_type": "application/pdf"}]' else '[]' end::jsonb,
  size_bytes, is_read, case when is_archived then 'archive' else 'inbox' end, app.postara_words(subject, people_text, text)
from public.postara_threads cross join lateral (select case when last_message_at > now() - interval '139 days' then repeat(snippet || ' ', 20) end as text) t;
