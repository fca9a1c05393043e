-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.postara_arrived(p_account_id uuid, p_ids uuid[]) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_ids uuid[];
  v_back uuid[];
begin
  select array_agg(m.id) into v_ids from public.postara_messages m join public.postara_blocklist b on b.account_id = p_account_id
    and lower(m.from_email) like case b.pattern_type when 'domain' then '%' else '' end || case b.pattern_type when 'domain' then '@' else '' end
      || replace(replace(b.pattern, '\', '\\'), '_', '\_')
  where m.id = any (p_ids);
  if v_ids is not null then perform app.postara_apply(p_account_id, v_ids, 'trash'); end if;
  v_ids := array(select id from unnest(p_ids) id where id <> all (coalesce(v_ids, '{}')));
  if v_ids = '{}' then return; end if;

  -- An answer brings back what was put off, and ends reminders and sequences.
  with cancelled as (
    update public.postara_snoozes s set status = 'cancelled' from public.postara_messages m
    where m.id = any (v_ids) and m.box = 'inbox' and s.thread_id = m.thread_id and s.status = 'pending' returning s.thread_id, s.message_ids
  ), woken as (
    update public.postara_threads t set is_snoozed = false, snooze_until = null from cancelled c where t.id = c.thread_id
  ) select array_agg(id) into v_back from cancelled, unnest(message_ids) id;
  if v_back is not null then perform app.postara_apply(p_account_id, v_back, 'unarchive'); end if;
  update public.postara_threads t set remind_at = null, remind_days = null from public.postara_messages m
  where m.id = any (v_ids) and not m.is_automatic and t.id = m.thread_id and t.remind_at is not null;
  -- Most answer the last letter, after which a sequence has nothing more to send.
  update public.postara_sequence_enrollments e set status = 'replied', next_run_at = null from public.postara_messages m
  where m.id = any (v_ids) and not m.is_automatic and e.account_id = p_account_id and e.contact_email = lower(m.from_email)
    and (e.status in ('pending', 'running') or e.status = 'completed' and e.thread_id = m.thread_id);

  perform app.postara_filter(p_account_id, v_ids, true);
  perform app.postara_tell_of_absence(p_account_id, v_ids);
  perform app.postara_tell(p_account_id, 'thread.received', jsonb_build_object('thread_id', m.thread_id, 'message_id', m.id, 'from', m.from_email,
    'subject', m.subject, 'snippet', m.snippet, 'sent_at', m.sent_at))
  from public.postara_messages m where m.id = any (v_ids) and not m.is_private and m.box = 'inbox';
end $$;

create or replace function public.postara_end_send(p_id uuid, p_attempt int, p_event text, p_error text default null, p_mail jsonb default null)
returns public.postara_scheduled_sends language plpgsql security definer set search_path = '' as $$
declare
  v public.postara_scheduled_sends;
  v_mail record;
  v_again constant boolean := p_event in ('later', 'held') and p_attempt % 10 < 8;
  v_status constant text := case when p_event in ('sent', 'uncertain') then p_event when v_again then 'queued' else 'failed' end;
begin
  update public.postara_scheduled_sends set status = v_status, last_error = left(p_error, 500), updated_at = now(),
    sent_at = case when v_status = 'sent' then now() end,
    send_at = case when v_again then now() + interval '1 minute' * power(3, p_attempt % 10 - 1) else send_at end
  where id = p_id and attempt_count = p_attempt and status in ('sending', 'uncertain') returning * into v;
  if v.id is null then return null; end if;
  if v_again then
    perform app.postara_plan_letters(v.account_id);
    return v;
  end if;
  if v_status = 'sent' then
    perform from public.postara_accounts where id = v.account_id for no key update;
    if p_mail is not null then
      select * into v_mail from app.postara_keep_mail(v.account_id,
        (select lower(address) from public.postara_accounts where id = v.account_id), 'sent', p_mail);
      perform app.postara_sum_up(array[v_mail.thread_id]);
      update public.postara_scheduled_sends set message_id = v_mail.id where id = v.id returning * into v;
      update public.postara_sequence_enrollments set thread_id = v_mail.thread_id where id = app.as_id(v.payload ->> 'enrollment_id');
    end if;
    delete from public.postara_drafts where id = v.draft_id and account_id = v.account_id and created_by = v.created_by;
  end if;
  if v_status = 'failed' then
    update public.postara_sequence_enrollments set status = 'bounced', next_run_at = null, stopped_reason = left(p_error, 500)
    where id = app.as_id(v.payload ->> 'enrollment_id') and status in ('pending', 'running', 'completed');
  end if;
  insert into public.postara_send_log (account_id, send_id, status, error_message, metadata)
  values (v.account_id, v.id, v_status, left(p_error, 500), jsonb_build_object('subject', v.payload ->> 'subject', 'to', v.payload -> 'to'));
  perform app.postara_tell(v.account_id, case v_status when 'sent' then 'message.sent' else 'message.failed' end,
    jsonb_build_object('message_id', v.message_id, 'subject', v.payload ->> 'subject', 'to', v.payload -> 'to', 'error', p_error));
  return v;
end $$;

select app.offer('public.postara_end_send(uuid,integer,text,text,jsonb)', 'service_role');

create or replace function public.postara_counts(p_account_id uuid, p_folder text default 'inbox') returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v_filters jsonb;
  v_seen constant text := case when p_account_id = any (app.postara_mine('own')) then 'true' else 'not is_private' end;
  v_folders jsonb;
begin
  perform app.postara_require(p_account_id, 'read');
  -- Of the newest: nobody reads a number of six digits.
  execute format('select jsonb_build_object(''unread'', count(*) filter (where not is_read), ''starred'', count(*) filter (where is_starred),
    ''attachments'', count(*) filter (where has_files), ''replies'', count(*) filter (where message_count > 1), ''snoozed'', count(*) filter (where is_snoozed),
    ''important'', count(*) filter (where ai_priority in (''important'', ''urgent'')))
    from (select * from public.postara_threads where account_id = $1 and %s and %s order by listed_at desc limit 10000) t', app.postara_folder_sql(p_folder), v_seen)
  into v_filters using p_account_id;
  execute format('select jsonb_build_object(
    ''inbox'', (select count(*) from (select from public.postara_threads where account_id = $1 and not (is_archived or is_trashed or is_junk or is_snoozed) and not is_read and %1$s limit 10000) t),
    ''snoozed'', (select count(*) from public.postara_threads where account_id = $1 and is_snoozed and not is_trashed and %1$s),
    ''reminders'', (select count(*) from public.postara_threads where account_id = $1 and remind_at <= now() and not is_trashed and %1$s))', v_seen)
  into v_folders using p_account_id;
  return jsonb_build_object('filters', v_filters, 'folders', v_folders || jsonb_build_object(
    -- One that was sent for later stands in the outbox.
    'drafts', (select count(*) from public.postara_drafts d where account_id = p_account_id and created_by = auth.uid() and not exists (
      select from public.postara_scheduled_sends s where s.account_id = p_account_id and s.draft_id = d.id and s.status in ('queued', 'sending'))),
    'outbox', (select count(*) from public.postara_scheduled_sends where account_id = p_account_id and status in ('failed', 'uncertain')
      and (created_by = auth.uid() or v_seen = 'true'))));
end $$;

select app.offer('public.postara_counts(uuid,text)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
