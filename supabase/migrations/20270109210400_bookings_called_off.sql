-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.call_off_booking() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('daymark-letters', jsonb_build_object('event', 'cancelled', 'by_guest', false, 'facts',
    public.booking_to_mail(old.id) || jsonb_build_object('status', 'cancelled', 'sequence', old.sequence + 1, 'again', null)));
  return old;
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger call_off before delete on public.bookings for each row
  when (old.status in ('pending', 'confirmed') and old.ends_at > now()) execute function app.call_off_booking();
