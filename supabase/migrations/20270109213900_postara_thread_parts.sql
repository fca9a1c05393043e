-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.postara_act(p_account_id uuid, p_threads jsonb, p_action text, p_wake_at timestamptz default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_threads constant uuid[] := app.postara_threads_for(p_account_id, 'organize', array(select app.as_id(k) from jsonb_object_keys(p_threads) k));
  v_ids uuid[];
  v_back uuid[];
begin
  select coalesce(array_agg(m.id), '{}') into v_ids from public.postara_messages m join public.postara_threads t on t.id = m.thread_id
  where t.id = any (v_threads) and m.seq <= coalesce((p_threads ->> t.id::text)::bigint, t.last_seq)
    and (p_action in ('untrash', 'not_junk') or app.postara_shows(t.is_trashed, t.is_junk, m.box)) and case p_action
    when 'mark_unread' then m.seq = (
      select max(seq) from public.postara_messages where thread_id = t.id and not is_sent and app.postara_shows(t.is_trashed, t.is_junk, box))
    when 'star' then m.seq = t.last_seq
    -- Those that were taken out of the inbox; of one that never was there, the last.
    when 'unarchive' then m.box_before = 'inbox' or m.seq = (select max(seq) from public.postara_messages where thread_id = t.id and not is_sent)
    -- A letter that somebody sent stays among those that were sent.
    when 'trash' then not m.is_sent or not t.has_received
    when 'snooze' then m.box = 'inbox'
    else true end;
  if p_action in ('snooze', 'unsnooze', 'trash', 'unarchive') then
    with cancelled as (
      update public.postara_snoozes set status = 'cancelled' where thread_id = any (v_threads) and status = 'pending' returning message_ids
    ) select array_agg(id) into v_back from cancelled, unnest(message_ids) id;
    update public.postara_threads set is_snoozed = false, snooze_until = null where id = any (v_threads) and is_snoozed;
  end if;
  if p_action = 'snooze' then
    if p_wake_at is null or p_wake_at <= now() then raise exception 'Choose a time that is still to come.' using errcode = 'PT422'; end if;
    insert into public.postara_snoozes (account_id, thread_id, wake_at, message_ids)
    select p_account_id, t, p_wake_at, array(select id from public.postara_messages where thread_id = t and id = any (v_ids || v_back)) from unnest(v_threads) t;
    perform app.postara_apply(p_account_id, v_ids, 'archive');
    update public.postara_threads set is_snoozed = true, snooze_until = p_wake_at where id = any (v_threads);
    perform app.wake_work('postara-wake', p_wake_at);
  elsif p_action = 'unsnooze' then
    perform app.postara_apply(p_account_id, v_back, 'unarchive');
  elsif p_action in ('mark_read', 'mark_unread', 'star', 'unstar', 'archive', 'unarchive', 'trash', 'untrash', 'junk', 'not_junk') then
    perform app.postara_apply(p_account_id, v_ids, p_action);
  else
    raise exception 'Nothing here does "%".', p_action using errcode = 'PT422';
  end if;
end $$;

select app.offer('public.postara_act(uuid,jsonb,text,timestamp with time zone)', 'authenticated');

create or replace function app.postara_shows(p_is_trashed boolean, p_is_junk boolean, p_box text) returns boolean language sql immutable set search_path = '' as $$
  select case when p_is_junk then true when p_is_trashed then p_box <> 'junk' else p_box not in ('trash', 'junk') end
$$;

create or replace function app.postara_sum_up(p_threads uuid[]) returns void language plpgsql security definer set search_path = '' as $$
begin
  with mails as (
    select *, coalesce(sent_at, created_at) as at from public.postara_messages where thread_id = any (p_threads)
  ), states as (
    select thread_id, not bool_or(box = 'inbox') as is_archived,
      bool_or(box = 'trash') and not bool_or(box in ('inbox', 'archive')) as is_trashed,
      bool_or(box = 'junk') and not bool_or(box in ('inbox', 'archive', 'trash')) as is_junk, bool_or(is_private) as is_private
    from mails group by thread_id
  ), m as (
    select mails.* from mails join states s using (thread_id) where app.postara_shows(s.is_trashed, s.is_junk, mails.box)
  ), summed as (
    select thread_id, count(*)::int as message_count, max(at) as last_message_at, max(seq) as last_seq,
      bool_and(is_read or is_sent) as is_read, bool_or(is_starred) as is_starred,
      lower(string_agg(distinct from_name, ' ')) as names, bool_or(is_sent) as has_sent, bool_or(is_sent and not is_automatic) as is_answered,
      bool_or(not is_sent) as has_received, bool_or(attachments <> '[]') as has_files,
      sum(size_bytes)::bigint as size_bytes,
      regexp_replace((array_agg(subject order by at, seq))[1], '^\s*((re|aw|sv|antw)\s*:\s*)+', '', 'i') as subject,
      (array_agg(snippet order by at desc, seq desc) filter (where snippet <> ''))[1] as snippet,
      (array_agg(from_name order by at desc, seq desc) filter (where not is_sent))[1] as sender_name,
      (array_agg(category order by at desc, seq desc) filter (where not is_sent))[1] as category,
      (array_agg(is_urgent order by at desc, seq desc) filter (where not is_sent))[1] as is_urgent
    from m group by thread_id
  ), met as (
    select thread_id, (array_agg(email order by is_sender desc, at desc, n))[1:50] as people from (
      select distinct on (m.thread_id, p.email) m.thread_id, p.email, p.n = 1 and not m.is_sent as is_sender, m.at, p.n
      from m cross join unnest(m.people) with ordinality p (email, n)
      order by m.thread_id, p.email, p.n = 1 and not m.is_sent desc, m.at desc
    ) p group by thread_id
  )
  update public.postara_threads t set
    message_count = s.message_count, last_message_at = s.last_message_at, last_seq = s.last_seq, is_read = s.is_read, is_starred = s.is_starred,
    is_archived = o.is_archived, is_trashed = o.is_trashed, is_junk = o.is_junk, has_sent = s.has_sent, has_received = s.has_received,
    has_files = s.has_files, size_bytes = s.size_bytes, is_private = o.is_private, subject = s.subject, snippet = s.snippet,
    sender_name = s.sender_name, category = s.category, participant_emails = coalesce(met.people, '{}'),
    people_text = concat_ws(' ', s.names, array_to_string(met.people, ' ')),
    ai_priority = case when s.is_urgent then 'urgent' when s.category is not null then 'low' when s.is_answered and s.has_received then 'important' else 'normal' end,
    listed_at = greatest(s.last_message_at, t.woke_at), updated_at = now()
  from summed s join states o using (thread_id) left join met using (thread_id) where t.id = s.thread_id;
  -- Whatever of a thread is for its owner alone makes all of it so: answers quote each other.
  update public.postara_messages m set is_private = true from public.postara_threads t
  where t.id = any (p_threads) and t.is_private and m.thread_id = t.id and not m.is_private;
  delete from public.postara_threads t where id = any (p_threads) and not exists (select from public.postara_messages where thread_id = t.id);
end $$;

create or replace function app.postara_keep_mail(
  p_account_id uuid, p_own text, p_box text, v jsonb, out id uuid, out thread_id uuid, out is_new boolean
) language plpgsql set search_path = '' as $$
#variable_conflict use_column
declare
  v_people text[];
  v_names text;
  v_is_sent constant boolean := lower(v ->> 'from_email') = p_own or p_box = 'sent';
  v_mail_id text := v ->> 'mail_id';
begin
  -- Everybody who got a mail knows its name. What somebody else sends under the same one is another mail: otherwise it would
  -- open in place of the first, below that one's sender. Providers write addresses of their own into what was sent from here.
  if p_box <> 'sent' and exists (
    select from public.postara_messages m
    where m.account_id = p_account_id and m.mail_key = md5(v_mail_id)::uuid and not m.is_sent and lower(m.from_email) <> lower(v ->> 'from_email'))
  then
    v_mail_id := format('%s (%s)', v_mail_id, lower(v ->> 'from_email'));
  end if;
  select m.id, m.thread_id, false into id, thread_id, is_new from public.postara_messages m
  where m.account_id = p_account_id and m.mail_key = md5(v_mail_id)::uuid;
  if found then return; end if;
  is_new := true;
  -- What is held for spam joins no thread, whatever mails it says to answer.
  thread_id := app.postara_thread_for(p_account_id, case when p_box = 'junk' then array[v_mail_id]
    else array(select jsonb_array_elements_text(v -> 'answers')) || (v ->> 'mail_id') end);
  select coalesce(array_agg(email order by n), '{}'), string_agg(concat_ws(' ', email, name), ' ') into v_people, v_names from (
    select email, min(n) as n, min(name) as name from (
      select lower(v ->> 'from_email') as email, 0 as n, v ->> 'from_name' as name
      union all
      select lower(e.p ->> 'email'), e.o, e.p ->> 'name'
      from jsonb_array_elements((v -> 'to') || (v -> 'cc') || (v -> 'bcc')) with ordinality e (p, o)
    ) a where email <> p_own and email like '%@%' group by email
  ) p;
  insert into public.postara_messages as m (account_id, thread_id, mail_id, answers, subject, from_email, from_name, "to", cc, bcc, reply_to, people,
    sent_at, snippet, body_text, attachments, size_bytes, is_read, is_starred, is_sent, is_automatic, is_urgent, is_forwarded, is_private,
    category, leave_link, box, words)
  values (p_account_id, thread_id, v_mail_id, array(select jsonb_array_elements_text(v -> 'answers')), v ->> 'subject',
    v ->> 'from_email', v ->> 'from_name', v -> 'to', v -> 'cc', v -> 'bcc', v -> 'reply_to', v_people[1:100],
    least((v ->> 'sent_at')::timestamptz, now()), v ->> 'snippet', v ->> 'body_text', v -> 'attachments', (v ->> 'size_bytes')::bigint,
    (v ->> 'is_read')::boolean, (v ->> 'is_starred')::boolean, v_is_sent, (v ->> 'is_automatic')::boolean, (v ->> 'is_urgent')::boolean,
    (v ->> 'is_forwarded')::boolean, (v ->> 'is_private')::boolean, v ->> 'category', v ->> 'leave_link', p_box,
    app.postara_words(v ->> 'subject', concat_ws(' ', v_names, (select string_agg(a ->> 'filename', ' ') from jsonb_array_elements(v -> 'attachments') a)),
      v ->> 'body_text'))
  returning m.id into id;
end $$;
set check_function_bodies = on;
-- End of the functions.

-- Threads as they read without the spam and the deleted mails that name them.
select app.postara_sum_up(array(select distinct thread_id from public.postara_messages where box in ('junk', 'trash')));
