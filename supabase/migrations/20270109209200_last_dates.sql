-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.juriva_remind() returns void language plpgsql security definer set search_path = '' as $$
declare
  v public.juriva_events;
  v_matter public.juriva_matters;
begin
  for v in select * from public.juriva_events where remind_at <= now() order by remind_at limit 500 for update skip locked loop
    select * into v_matter from public.juriva_matters where id = v.matter_id;
    -- Closing a matter settles its dates, but not those that were entered for its end, such as the last bill.
    if v_matter.id is null or v_matter.status <> 'closed' or v.created_at >= v_matter.closed_on::timestamp at time zone v.zone then
      -- What ended while nothing ran is told as missed, and not as still to come.
      perform app.notify(v, 'due', array[app.juriva_first_here(v.workspace_id, v.owner_id, v_matter.responsible_id, v.created_by)], jsonb_build_object(
        'severity', case when v.is_urgent or v.starts_on <= (now() at time zone v.zone)::date then 'critical' else 'warning' end,
        'notice', case when v.due_at <= now() then format('“%s” was due on %s', v.title, app.written_day(v.starts_on))
          else format('“%s” is on %s%s', v.title, app.written_day(v.starts_on), coalesce(to_char(v.start_time, '" at "HH24:MI'), '')) end,
        'message', concat_ws(' · ', v_matter.matter_number, v_matter.title, v.location)));
    end if;
    -- The next one is worked out with each change.
    update public.juriva_events set remind_at = null where id = v.id;
  end loop;
  perform app.wake_work('juriva-remind', (select min(remind_at) from public.juriva_events));
end $$;

select app.offer('public.juriva_remind()', 'service_role');
set check_function_bodies = on;
-- End of the functions.
