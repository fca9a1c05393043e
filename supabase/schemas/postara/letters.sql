-- Has the letters of a mailbox sent when their time has come, whether or not a window is open.
create or replace function app.postara_plan_letters(p_account_id uuid) returns void language sql security definer set search_path = '' as $$
  select app.wake_work('postara-letters', min(send_at), jsonb_build_object('account_id', p_account_id, 'lane', 'letters ' || p_account_id))
  from public.postara_scheduled_sends where account_id = p_account_id and status = 'queued'
$$;

-- Takes a whole letter, from then on it leaves, once: pressed again, or sent again by a device that was offline, it is the same.
-- The seconds in which it can be taken back are counted here, since clocks of devices are wrong by more than that.
create or replace function public.postara_queue(
  p_account_id uuid, p_key text, p_letter jsonb, p_send_at timestamptz default now(), p_draft_id uuid default null, p_is_scheduled boolean default false,
  p_delay int default 0
) returns public.postara_scheduled_sends language plpgsql security definer set search_path = '' as $$
declare
  v public.postara_scheduled_sends;
  v_is_own constant boolean := p_account_id = any (app.postara_mine('own'));
  v_file jsonb;
begin
  perform app.postara_require(p_account_id, 'send');
  if jsonb_array_length(app.list(p_letter -> 'to') || app.list(p_letter -> 'cc') || app.list(p_letter -> 'bcc')) not between 1 and 500 then
    raise exception 'A letter goes to one person at least, and to 500 at most.' using errcode = 'PT422';
  end if;
  -- Files are fetched by the server: only what the sender could open themselves. A path with steps leads out of their folder.
  for v_file in select * from jsonb_array_elements(app.list(p_letter -> 'attachments')) loop
    if (case when v_file ->> 'path' <> '' then v_file ->> 'path' !~* format('^%s/[\w-]+(\.[a-z0-9]{1,10})?$', auth.uid())
      else not exists (
        select from public.postara_messages where id = app.as_id(v_file ->> 'message_id') and account_id = p_account_id and (v_is_own or not is_private))
      end)
    then
      raise exception 'One of the files isn''t yours to send.' using errcode = '42501';
    end if;
  end loop;
  if not v_is_own and exists (
    select from public.postara_messages where id = app.as_id(p_letter ->> 'reply_to_message_id') and is_private) then
    raise exception 'This mail isn''t yours to answer.' using errcode = '42501';
  end if;
  -- What is written on takes the place of what waits or could not leave. Had it left meanwhile, it would go out twice.
  if p_draft_id is not null and not exists (select from public.postara_scheduled_sends where account_id = p_account_id and idempotency_key = p_key) then
    perform from public.postara_accounts where id = p_account_id for no key update;
    update public.postara_scheduled_sends set status = 'cancelled', cancelled_at = now(), updated_at = now()
    where account_id = p_account_id and draft_id = p_draft_id and status in ('queued', 'failed') and (created_by = auth.uid() or v_is_own);
    select * into v from public.postara_scheduled_sends
    where account_id = p_account_id and draft_id = p_draft_id and status in ('sending', 'sent', 'uncertain') and (created_by = auth.uid() or v_is_own) limit 1;
    if v.id is not null then return v; end if;
  end if;
  insert into public.postara_scheduled_sends (account_id, idempotency_key, payload, send_at, draft_id, is_scheduled)
  values (p_account_id, p_key, p_letter - '{automatic,passes_on,enrollment_id}'::text[], greatest(p_send_at, now() + make_interval(secs => least(p_delay, 3600))), p_draft_id, p_is_scheduled)
  on conflict (account_id, idempotency_key) do nothing returning * into v;
  if v.id is null then
    select * into v from public.postara_scheduled_sends where account_id = p_account_id and idempotency_key = p_key and (created_by = auth.uid() or v_is_own);
  else
    perform app.postara_plan_letters(p_account_id);
  end if;
  return v;
end $$;
select app.offer('public.postara_queue(uuid,text,jsonb,timestamp with time zone,uuid,boolean,integer)', 'authenticated');

create or replace function app.postara_send_of(p_id uuid) returns public.postara_scheduled_sends language sql stable security definer set search_path = '' as $$
  select s from public.postara_scheduled_sends s where id = p_id and account_id = any (app.postara_mine('send'))
    and (created_by = auth.uid() or account_id = any (app.postara_mine('own')))
$$;

-- Takes a letter back, unless it leaves or has left. One that could not leave, or may have, is let go of.
create or replace function public.postara_cancel_send(p_id uuid) returns boolean language plpgsql security definer set search_path = '' as $$
begin
  update public.postara_scheduled_sends set status = 'cancelled', cancelled_at = now(), updated_at = now()
  where id = (app.postara_send_of(p_id)).id and status in ('queued', 'failed', 'uncertain');
  return found;
end $$;
select app.offer('public.postara_cancel_send(uuid)', 'authenticated');

-- Sends again what failed, or what may or may not have arrived: only a person decides that, and it is their letter then. Its
-- attempts count from the next ten on, so that an earlier one that still runs can't speak for them.
create or replace function public.postara_send_again(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare v constant public.postara_scheduled_sends := app.postara_send_of(p_id);
begin
  update public.postara_scheduled_sends set status = 'queued', created_by = auth.uid(), send_at = now(),
    attempt_count = attempt_count / 10 * 10 + 10, last_error = null, handed_at = null, updated_at = now()
  where id = v.id and status in ('failed', 'uncertain');
  if not found then raise exception 'This letter doesn''t wait to be sent again.' using errcode = 'PT409'; end if;
  perform app.postara_plan_letters(v.account_id);
end $$;
select app.offer('public.postara_send_again(uuid)', 'authenticated');

-- Hands a letter to whoever sends it, and to nobody else. One whose sender was stopped before the mail server heard of it is
-- taken up again; where the server had it, nobody knows whether it arrived.
create or replace function public.postara_claim_send(p_account_id uuid, p_id uuid default null) returns public.postara_scheduled_sends
language plpgsql security definer set search_path = '' as $$
declare v public.postara_scheduled_sends;
begin
  update public.postara_scheduled_sends set status = 'uncertain', updated_at = now(),
    last_error = 'The connection ended while the mail server took it. It may have arrived.'
  where account_id = p_account_id and status = 'sending' and handed_at < now() - interval '3 minutes';
  if found then perform app.postara_settle_sends(p_account_id); end if;
  -- Letters that somebody left behind, for the months to come, don't go on speaking in the owner's name.
  update public.postara_scheduled_sends set status = 'failed', updated_at = now(),
    last_error = 'Whoever wrote it no longer looks after this mailbox. Send it yourself, or let go of it.'
  where account_id = p_account_id and status = 'queued' and send_at <= now()
    and created_by is distinct from (select user_id from public.postara_accounts where id = p_account_id)
    and p_account_id <> all (app.postara_open_to(created_by, 'send'));
  -- Whoever has answered gets no follow-up that still waited for a mail server, unless somebody sends it again by hand.
  update public.postara_scheduled_sends set status = 'cancelled', cancelled_at = now(), updated_at = now()
  where account_id = p_account_id and status = 'queued' and attempt_count < 10 and payload ? 'enrollment_id' and exists (
    select from public.postara_sequence_enrollments where id = app.as_id(payload ->> 'enrollment_id') and status in ('replied', 'stopped'));
  update public.postara_scheduled_sends set status = 'sending', attempt_count = attempt_count + 1, handed_at = null, updated_at = now()
  where id = (
    select id from public.postara_scheduled_sends
    where account_id = p_account_id and (p_id is null or id = p_id) and (p_id is not null or send_at <= now())
      and (status = 'queued' or status = 'sending' and handed_at is null and updated_at < now() - interval '3 minutes')
    order by send_at, id limit 1 for update skip locked)
  returning * into v;
  return v;
end $$;
select app.offer('public.postara_claim_send(uuid,uuid)', 'service_role');

-- The mail server is about to get it. From here on it isn't sent a second time by itself.
create or replace function public.postara_begin_send(p_id uuid, p_attempt int) returns boolean language plpgsql security definer set search_path = '' as $$
begin
  update public.postara_scheduled_sends set handed_at = now(), updated_at = now()
  where id = p_id and status = 'sending' and attempt_count = p_attempt and handed_at is null;
  return found;
end $$;
select app.offer('public.postara_begin_send(uuid,integer)', 'service_role');

-- What became of a letter. One that left stands among the mails at once; a server that is busy or away is asked again.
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

-- A letter whose fate nobody knew has left where it stands among the mails: its provider filed it.
create or replace function app.postara_settle_sends(p_account_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare v record;
begin
  for v in
    select s.id, s.attempt_count, m.id as message_id from public.postara_scheduled_sends s
    join public.postara_accounts a on a.id = s.account_id
    join public.postara_messages m on m.account_id = a.id and m.mail_key = md5(format('<%s@%s>', s.id, split_part(a.address, '@', 2)))::uuid
    where s.account_id = p_account_id and s.status = 'uncertain'
  loop
    perform public.postara_end_send(v.id, v.attempt_count, 'sent');
    update public.postara_scheduled_sends set message_id = v.message_id where id = v.id;
  end loop;
end $$;

-- Letters that left, and that their provider doesn't have among the sent ones: it said no, or we were stopped just then. Each is
-- given once an hour, for some days.
create or replace function public.postara_unfiled(p_account_id uuid) returns setof public.postara_scheduled_sends
language sql security definer set search_path = '' as $$
  update public.postara_scheduled_sends s set updated_at = now() from public.postara_messages m
  where s.account_id = p_account_id and s.status = 'sent' and s.sent_at between now() - interval '5 days' and now() - interval '5 minutes'
    and (s.updated_at < now() - interval '1 hour' or s.updated_at = s.sent_at) and m.id = s.message_id and m.gone_at is null
    and not exists (select from public.postara_places where message_id = m.id)
  returning s.*
$$;
select app.offer('public.postara_unfiled(uuid)', 'service_role');

-- Somebody opened a letter whose sender asked to hear of it.
create or replace function public.postara_note_opening(p_send_id uuid, p_user_agent text) returns void language plpgsql security definer set search_path = '' as $$
begin
  insert into public.postara_read_receipts (account_id, message_id, send_log_id, recipient_email, user_agent)
  select s.account_id, s.message_id, l.id,
    case when jsonb_array_length(app.list(s.payload -> 'to') || app.list(s.payload -> 'cc') || app.list(s.payload -> 'bcc')) = 1 then s.payload -> 'to' -> 0 ->> 'email' end,
    left(p_user_agent, 500)
  from public.postara_scheduled_sends s join public.postara_send_log l on l.send_id = s.id and l.status = 'sent'
  where s.id = p_send_id and (s.payload -> 'track_open') = 'true'
    and (select count(*) from public.postara_read_receipts r where r.message_id = s.message_id) < 200
  limit 1;
end $$;
select app.offer('public.postara_note_opening(uuid,text)', 'service_role');
