-- What follows when mails are new to a mailbox. Ten years of mail that are read for the first time come past this.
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
  where m.id = any (v_ids) and not m.is_automatic and e.account_id = p_account_id
    -- Some answer from another address of theirs, or have a colleague do so.
    and (e.status in ('pending', 'running') and e.contact_email = lower(m.from_email)
      or e.status in ('pending', 'running', 'completed') and e.thread_id = m.thread_id);
  -- Most servers take a letter first, and say later that nobody has that address.
  update public.postara_sequence_enrollments e set status = 'bounced', next_run_at = null, stopped_reason = left(m.snippet, 500) from public.postara_messages m
  where m.id = any (v_ids) and m.from_email ~* '^(mailer-daemon|postmaster)@' and m.body_text ~ '\m(5\.[145]\.\d|55[013]\M)'
    and e.account_id = p_account_id and e.status in ('pending', 'running', 'completed') and e.thread_id is not null
    and strpos(lower(m.body_text), e.contact_email) > 0;

  perform app.postara_filter(p_account_id, v_ids, true);
  perform app.postara_tell_of_absence(p_account_id, v_ids);
  perform app.postara_tell(p_account_id, 'thread.received', jsonb_build_object('thread_id', m.thread_id, 'message_id', m.id, 'from', m.from_email,
    'subject', m.subject, 'snippet', m.snippet, 'sent_at', m.sent_at))
  from public.postara_messages m where m.id = any (v_ids) and not m.is_private and m.box = 'inbox';
end $$;

-- Has the filters of a mailbox act on mails, in their order. One that is run by hand passes nothing on.
create or replace function app.postara_filter(p_account_id uuid, p_ids uuid[], p_is_arrival boolean) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v public.postara_filters;
  v_asked jsonb;
  v_action jsonb;
  v_met uuid[];
  v_count int := 0;
  v_label_id uuid;
begin
  for v in select * from public.postara_filters where account_id = p_account_id and is_active order by priority, created_at, id loop
    v_asked := jsonb_build_object('logic', case when v.match_all then 'and' else 'or' end, 'conditions', v.conditions);
    -- One that leaves something open would throw away all mail, and one that can't be understood keeps none from coming.
    begin
      continue when app.filter_gap('public.postara_filter_mails', v_asked) is not null;
      execute format('select array_agg(r.id) from public.postara_filter_mails r where r.id = any ($1) and %s',
        app.filter_sql('public.postara_filter_mails', v_asked))
      into v_met using p_ids;
    exception when others then
      continue;
    end;
    update public.postara_filters set last_run_at = now(), match_count = match_count + coalesce(cardinality(v_met), 0) where id = v.id;
    continue when v_met is null;
    v_count := v_count + cardinality(v_met);
    for v_action in select * from jsonb_array_elements(v.actions) loop
      if v_action ->> 'type' in ('archive', 'trash', 'mark_read', 'star', 'junk') then
        perform app.postara_apply(p_account_id, v_met, v_action ->> 'type');
      elsif v_action ->> 'type' = 'label' and trim(v_action ->> 'value') <> '' then
        insert into public.postara_labels (account_id, name) values (p_account_id, left(trim(v_action ->> 'value'), 100)) on conflict do nothing;
        select id into v_label_id from public.postara_labels where account_id = p_account_id and lower(name) = lower(left(trim(v_action ->> 'value'), 100));
        insert into public.postara_thread_labels (account_id, thread_id, label_id)
        select distinct p_account_id, thread_id, v_label_id from public.postara_messages where id = any (v_met) on conflict do nothing;
      elsif v_action ->> 'type' = 'priority' and v_action ->> 'value' = any ('{urgent,important,normal,low}') then
        update public.postara_threads set priority = v_action ->> 'value'
        where id in (select thread_id from public.postara_messages where id = any (v_met));
      elsif v_action ->> 'type' = 'forward' and p_is_arrival then
        -- What was passed on to here is not passed on again: two mailboxes would write to each other for ever. Others don't
        -- mark what they pass on, but its subject grows each time.
        insert into public.postara_scheduled_sends (account_id, created_by, idempotency_key, payload)
        select p_account_id, a.user_id, format('forward %s %s', m.id, md5(v_action ->> 'value')), jsonb_build_object(
          'to', jsonb_build_array(jsonb_build_object('email', trim(v_action ->> 'value'), 'name', '')), 'subject', 'Fwd: ' || m.subject,
          'body_html', '', 'passes_on', m.id, 'automatic', 'auto-forwarded')
        from public.postara_messages m join public.postara_accounts a on a.id = m.account_id
        where m.id = any (v_met) and not m.is_forwarded and not m.is_private and m.subject !~* '^(\s*(fwd?|wg|tr|rv)\s*:){5}' and lower(trim(v_action ->> 'value')) not in (lower(a.address), lower(m.from_email))
        on conflict do nothing;
        perform app.postara_plan_letters(p_account_id);
      end if;
    end loop;
  end loop;
  return v_count;
end $$;

-- Runs the filters over mails that are here already, the newest first, some at a time. Gives where to go on.
create or replace function public.postara_run_filters(p_account_id uuid, p_before timestamptz default null, out next timestamptz, out met int)
language plpgsql security definer set search_path = '' as $$
declare v_ids uuid[];
begin
  perform from public.postara_accounts where id = p_account_id for no key update;
  select array_agg(id), min(sent_at) into v_ids, next from (
    select id, sent_at from public.postara_messages
    where account_id = p_account_id and not is_sent and (p_before is null or sent_at < p_before) order by sent_at desc, id limit 2000) m;
  met := case when v_ids is null then 0 else app.postara_filter(p_account_id, v_ids, false) end;
end $$;
select app.offer('public.postara_run_filters(uuid,timestamp with time zone)', 'service_role');

-- Tells those who write that somebody is away, each once in a while. Programs and lists get no answer.
create or replace function app.postara_tell_of_absence(p_account_id uuid, p_ids uuid[]) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v constant public.postara_vacation_responder := (select r from public.postara_vacation_responder r where account_id = p_account_id);
  v_own constant public.postara_accounts := (select a from public.postara_accounts a where id = p_account_id);
  m public.postara_messages;
begin
  if v.is_enabled is not true or now() < v.starts_at or now() > v.ends_at then return; end if;
  for m in
    select distinct on (lower(from_email)) * from public.postara_messages
    where id = any (p_ids) and box = 'inbox' and not is_automatic and category is null and from_email <> ''
      and lower(from_email) !~ '^(no-?reply|mailer-daemon|postmaster|bounces?)[@+._-]'
      -- Whoever wrote to a list that they are on didn't write to them.
      and exists (select from jsonb_array_elements("to" || cc) p where lower(p ->> 'email') = lower(v_own.address))
  loop
    continue when v.only_contacts and not exists (
      select from public.postara_threads where account_id = p_account_id and has_sent and participant_emails @> array[lower(m.from_email)]);
    insert into public.postara_vacation_replies as r (account_id, email) values (p_account_id, lower(m.from_email))
    on conflict (account_id, email) do update set replied_at = now()
    where r.replied_at < now() - make_interval(hours => v.throttle_per_sender_hours);
    continue when not found;
    insert into public.postara_scheduled_sends (account_id, created_by, idempotency_key, payload)
    values (p_account_id, v_own.user_id, 'away ' || m.id, jsonb_build_object(
      'to', jsonb_build_array(jsonb_build_object('email', m.from_email, 'name', coalesce(m.from_name, ''))),
      'subject', coalesce(v.subject, 'Re: ' || m.subject), 'body_html', v.body_html, 'reply_to_message_id', m.id, 'automatic', 'auto-replied'))
    on conflict do nothing;
  end loop;
  perform app.postara_plan_letters(p_account_id);
end $$;

-- Tells the webhooks of a mailbox that asked for an event; without a choice they get all.
create or replace function app.postara_tell(p_account_id uuid, p_event text, p_data jsonb) returns void
language plpgsql security definer set search_path = '' as $$
begin
  with told as (
    insert into public.postara_deliveries (account_id, webhook_id, event_type, payload)
    select account_id, id, p_event, p_data from public.postara_webhooks
    where account_id = p_account_id and is_enabled and (event_types = '{}' or p_event = any (event_types)) returning id
  )
  insert into public.due_work (kind, payload) select 'postara-webhook', jsonb_build_object('delivery_id', id, 'account', p_account_id) from told;
  if found then notify due_work; end if;
end $$;

-- How an attempt to tell a webhook went.
create or replace function public.postara_note_delivery(p_id uuid, p_status text, p_http_status int, p_error text, p_latency int) returns void
language sql security definer set search_path = '' as $$
  update public.postara_webhooks w set failure_count = case p_status when 'delivered' then 0 else failure_count + 1 end
  from public.postara_deliveries d where d.id = p_id and w.id = d.webhook_id;
  update public.postara_deliveries set status = p_status, http_status = p_http_status, error_message = left(p_error, 500), latency_ms = p_latency,
    attempts = attempts + 1 where id = p_id;
  delete from public.postara_deliveries where created_at < now() - interval '30 days'
    and webhook_id = (select webhook_id from public.postara_deliveries where id = p_id)
$$;
select app.offer('public.postara_note_delivery(uuid,text,integer,text,integer)', 'service_role');
