-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.dealwright_start_triggers(p_deal public.dealwright_deals) returns void
language sql security definer set search_path = '' as $$
  select app.dealwright_start_run(p_deal, 'sequence', t.id::text, coalesce(t.sequence_config ->> 'name', 'Stage e-mails'),
    t.sequence_config, t.created_by)
  from public.dealwright_stage_triggers t
  where t.stage_id = p_deal.stage_id and t.workspace_id = p_deal.workspace_id and t.is_active and t.trigger_type = 'email_sequence'
$$;

create or replace function app.dealwright_own_words() returns trigger language plpgsql set search_path = '' as $$
begin
  if new.sequence_config <> old.sequence_config or new.is_active and not old.is_active then new.created_by := auth.uid(); end if;
  return new;
end $$;

create or replace function public.dealwright_settle_run(p_run_id uuid, p_stood_at text, p_act jsonb, p_move jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_run public.dealwright_runs;
  v_deal public.dealwright_deals;
  v_value constant text := p_act ->> 'value';
  v_error text := p_move ->> 'error';
  v_due timestamptz := coalesce((p_move ->> 'due_at')::timestamptz, now());
begin
  select * into v_run from public.dealwright_runs
  where id = p_run_id and status = 'active' and coalesce(step, '') = p_stood_at for update;
  if v_run.id is null then return; end if;
  select * into v_deal from public.dealwright_deals where id = v_run.deal_id for update;
  perform set_config('app.round', v_run.round::text, true);
  begin
    case p_act ->> 'type'
      when 'change_label' then
        update public.dealwright_deals set labels = array_remove(labels, v_value) || v_value where id = v_deal.id and v_value <> '';
      when 'change_priority' then
        update public.dealwright_deals set priority = v_value where id = v_deal.id;
      when 'move_to_stage' then
        update public.dealwright_deals set stage_id = v_value::uuid where id = v_deal.id and stage_id <> v_value::uuid;
      when 'log_activity' then
        insert into public.dealwright_activities (workspace_id, deal_id, type, title, completed_at, created_by)
        values (v_deal.workspace_id, v_deal.id, 'note', v_value, now(), null);
      when 'send_notification' then
        perform app.dealwright_notify(coalesce(v_deal.owner_id, v_run.author_id), v_deal.workspace_id, 'rule', v_value, v_deal.title, v_deal.id);
      when 'send_email' then
        perform app.dealwright_write_mail(v_deal, v_run.author_id, v_deal.contact_email, p_act -> 'mail', v_run.name);
      else null;
    end case;
  exception
    when sqlstate 'PT429' then
      -- Too many letters for now: this step is done later.
      p_move := jsonb_build_object('next', coalesce(p_act ->> 'step', v_run.step), 'state', 'paused');
      v_due := now() + interval '1 hour';
    when others then
      v_error := sqlerrm;
  end;
  perform set_config('app.round', '', true);

  update public.dealwright_runs set
    step = p_move ->> 'next', woken = case p_move ->> 'state' when 'paused' then 'time' end, due_at = v_due, error = v_error,
    tries = case when p_move ->> 'state' = 'retrying' then tries + 1 else 0 end,
    status = case when v_error is not null and p_move ->> 'state' <> 'retrying' then 'failed'
      when p_move ->> 'next' is null then 'completed' else status end
  where id = p_run_id and status = 'active' returning * into v_run;
  if v_run.status = 'active' and v_due > now() then
    perform app.dealwright_wake_run(v_run.id, v_run.deal_id, v_due);
  elsif v_run.status = 'failed' then
    perform app.dealwright_notify(coalesce(v_run.author_id, v_deal.owner_id), v_deal.workspace_id, 'failed',
      format('“%s” stopped', v_run.name), v_error, v_deal.id);
  end if;
end $$;

select app.offer('public.dealwright_settle_run(uuid,text,jsonb,jsonb)', 'service_role');
set check_function_bodies = on;
-- End of the functions.

create trigger own_words before update on public.dealwright_stage_triggers
  for each row when (current_user = 'authenticated') execute function app.dealwright_own_words();
