-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.heraldo_count_readers(p_campaign public.heraldo_campaigns) returns int
language plpgsql stable security definer set search_path = '' as $$
declare v_count int;
begin
  -- A value, not "not exists": as a join without fresh statistics, it compares every reader with every letter.
  execute format('select count(*) from (%s) r where %s
    and (select s.id from public.heraldo_sends s where s.campaign_id = $2 and lower(s.email) = lower(r.email)) is null',
    app.heraldo_source(p_campaign), app.heraldo_reached_sql(p_campaign))
    into v_count using p_campaign.workspace_id, p_campaign.id;
  return v_count;
end $$;

create or replace function public.heraldo_fail_job(p_job_id uuid, p_reason text) returns void
language plpgsql security definer set search_path = '' as $$
declare v_job public.heraldo_send_jobs;
begin
  update public.heraldo_send_jobs set status = 'failed', error_message = p_reason, completed_at = now()
  where id = p_job_id and status = 'queued' returning * into v_job;
  if not found then return; end if;
  update public.heraldo_campaigns set status = case when sent_at is null then 'draft' else 'cancelled' end, schedule = null
  where id = v_job.campaign_id;
  perform app.heraldo_end_plan(v_job.campaign_id, false);
  perform app.heraldo_tell(v_job.campaign_id, v_job.created_by, 'failed', 'Campaign not sent', p_reason);
end $$;

select app.offer('public.heraldo_fail_job(uuid,text)', 'service_role');

create or replace function public.heraldo_change_campaign(p_campaign_id uuid, p_action text) returns text
language plpgsql security definer set search_path = '' as $$
declare
  v_campaign public.heraldo_campaigns;
  v_job public.heraldo_send_jobs;
  v_to text;
  v_label text;
begin
  select * into v_campaign from public.heraldo_campaigns
  where id = p_campaign_id and workspace_id = any (app.my_workspaces('editor')) for update;
  if not found then raise exception 'Only editors of this workspace can do that.' using errcode = '42501'; end if;
  select * into v_job from public.heraldo_send_jobs
  where campaign_id = p_campaign_id and status in ('queued', 'preparing', 'sending', 'paused') for update;

  case p_action
    when 'pause' then v_to := 'paused'; v_label := 'Campaign paused';
    when 'resume' then v_to := 'sending'; v_label := 'Campaign resumed';
    when 'cancel' then v_to := case when v_job.started_at is null and v_campaign.sent_at is null then 'draft' else 'cancelled' end; v_label := 'Sending cancelled';
    when 'archive' then v_to := 'archived'; v_label := 'Campaign archived';
    when 'restore' then v_to := case when v_campaign.sent_at is null then 'draft'
      when (select status from public.heraldo_send_jobs where campaign_id = p_campaign_id order by created_at desc limit 1) in ('cancelled', 'failed') then 'cancelled'
      else 'sent' end; v_label := 'Campaign restored';
    else raise exception 'Invalid action' using errcode = '22023';
  end case;
  if p_action = 'pause' and v_job.status is distinct from 'sending' or p_action = 'resume' and v_job.status is distinct from 'paused'
    or p_action = 'cancel' and v_job.id is null or p_action = 'restore' and v_campaign.status <> 'archived' then
    raise exception 'This campaign has moved on meanwhile.' using errcode = 'PT409';
  end if;

  if p_action in ('pause', 'resume') then
    update public.heraldo_send_jobs set status = v_to, paused_at = case p_action when 'pause' then now() end where id = v_job.id;
    update public.mailings set status = case p_action when 'pause' then 'paused' else 'active' end where id = v_job.id;
    if p_action = 'resume' then perform public.wake_mail(); end if;
  elsif v_job.id is not null then
    update public.heraldo_send_jobs set status = 'cancelled', completed_at = now() where id = v_job.id;
    update public.mailings set status = 'ended', has_more = false where id = v_job.id;
    delete from public.heraldo_sends s using public.mail_letters l where l.mailing_id = v_job.id and l.status = 'waiting' and s.id = l.id;
    delete from public.mail_letters where mailing_id = v_job.id and status = 'waiting';
    perform app.heraldo_end_plan(p_campaign_id, false);
  end if;
  -- What reached its first readers has gone out, however it ended.
  update public.heraldo_campaigns set status = v_to,
    sent_at = case when p_action in ('cancel', 'archive') and v_job.started_at is not null then now() else sent_at end,
    schedule = case when v_to = 'draft' then null else schedule end where id = p_campaign_id;
  insert into public.heraldo_campaign_events (workspace_id, campaign_id, event_type, title, description, metadata)
  values (v_campaign.workspace_id, p_campaign_id, 'status_change', v_label, 'Status changed to ' || v_to,
    jsonb_build_object('action', p_action, 'new_status', v_to));
  return v_label;
end $$;

select app.offer('public.heraldo_change_campaign(uuid,text)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
