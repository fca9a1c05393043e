-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.postara_sum_up(p_threads uuid[]) returns void language plpgsql security definer set search_path = '' as $$
begin
  with m as (
    select *, coalesce(sent_at, created_at) as at from public.postara_messages where thread_id = any (p_threads)
  ), summed as (
    select thread_id, count(*)::int as message_count, max(at) as last_message_at, max(seq) as last_seq,
      bool_and(is_read or is_sent) as is_read, bool_or(is_starred) as is_starred, not bool_or(box = 'inbox') as is_archived,
      bool_or(box = 'trash') and not bool_or(box in ('inbox', 'archive')) as is_trashed,
      bool_or(box = 'junk') and not bool_or(box in ('inbox', 'archive', 'trash')) as is_junk,
      lower(string_agg(distinct from_name, ' ')) as names, bool_or(is_sent) as has_sent, bool_or(is_sent and not is_automatic) as is_answered,
      bool_or(not is_sent) as has_received, bool_or(attachments <> '[]') as has_files,
      sum(size_bytes)::bigint as size_bytes, bool_or(is_private) as is_private,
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
    is_archived = s.is_archived, is_trashed = s.is_trashed, is_junk = s.is_junk, has_sent = s.has_sent, has_received = s.has_received,
    has_files = s.has_files, size_bytes = s.size_bytes, is_private = s.is_private, subject = s.subject, snippet = s.snippet,
    sender_name = s.sender_name, category = s.category, participant_emails = coalesce(met.people, '{}'),
    people_text = concat_ws(' ', s.names, array_to_string(met.people, ' ')),
    ai_priority = case when s.is_urgent then 'urgent' when s.category is not null then 'low' when s.is_answered and s.has_received then 'important' else 'normal' end,
    listed_at = greatest(s.last_message_at, t.woke_at), updated_at = now()
  from summed s left join met using (thread_id) where t.id = s.thread_id;
  -- Whatever of a thread is for its owner alone makes all of it so: answers quote each other.
  update public.postara_messages m set is_private = true from public.postara_threads t
  where t.id = any (p_threads) and t.is_private and m.thread_id = t.id and not m.is_private;
  delete from public.postara_threads t where id = any (p_threads) and not exists (select from public.postara_messages where thread_id = t.id);
end $$;
set check_function_bodies = on;
-- End of the functions.
